import { APP_STORAGE_KEYS } from './storageKeys';
import { inTime } from '@/platform/appState/inTime';
import { keyValueStore } from '@/platform/keyValueStore';
import { scrubLogText, tailLines, utf8ByteLength } from './logRedaction';
import { createSerialChain } from '@/tools/serialChain';
import { localDay, twoDigits } from '@/tools/dates';
import { parseRecord } from '@/tools/jsonRecord';

export const APP_LOG_SEGMENT_BYTES = 65536;
export const APP_LOG_MAX_SEGMENTS = 16;
const FLUSH_DELAY_MS = 1500;
const MAX_MESSAGE_LENGTH = 4000;
const MAX_PENDING_LINES = 2000;
const INDEX_KEY = APP_STORAGE_KEYS.appLogIndex;
const SEGMENT_PREFIX = APP_STORAGE_KEYS.appLogSegment;

type Level = 'debug' | 'info' | 'warn' | 'error';

/** A line as it was given; the flush formats and redacts it, so that the caller waits for neither. */
interface PendingLine {
  at: Date;
  level: Level;
  tag: string;
  message: string;
}

/** What the store holds: segments oldest first, and the text of the newest, which is still growing. */
interface Ring {
  ids: number[];
  text: string;
  bytes: number;
}

let pending: PendingLine[] = [];
let ring: Ring | null = null;
let callOffFlush: (() => void) | null = null;
const inOrder = createSerialChain();

/** The application's own log: redacted, timestamped lines that survive restarts. Never fails. */
export const appLog = {
  debug: (tag: string, ...values: unknown[]): void => write('debug', tag, values),
  info: (tag: string, ...values: unknown[]): void => write('info', tag, values),
  warn: (tag: string, ...values: unknown[]): void => write('warn', tag, values),
  error: (tag: string, ...values: unknown[]): void => write('error', tag, values),
};

function write(level: Level, tag: string, values: unknown[]): void {
  try {
    const message = values.map(textOf).filter(Boolean).join(' ');
    pending.push({ at: new Date(), level, tag, message });
    if (pending.length > MAX_PENDING_LINES) pending = pending.slice(-MAX_PENDING_LINES);
    if (level === 'error') void flushAppLog();
    else callOffFlush ??= inTime(FLUSH_DELAY_MS, flushAppLog);
  } catch {
    // A value that can't be turned into text loses its line; whoever logs it mustn't fail for that.
  }
}

export function flushAppLog(): Promise<void> {
  callOffFlush?.();
  callOffFlush = null;
  return inOrder(flush);
}

/** The newest part of the log, in whole lines. */
export async function readAppLog(maxBytes: number, maxLines = Infinity): Promise<string> {
  await flushAppLog();
  const { ids, text } = ring ?? { ids: [], text: '' };
  // Includes the lines that couldn't be stored: they may tell why.
  const parts = [text, pending.map(formatLine).join('\n')].filter(Boolean);
  let bytes = parts.reduce((sum, part) => sum + utf8ByteLength(part) + 1, 0);
  let lines = parts.reduce((sum, part) => sum + countLines(part), 0);
  for (let index = ids.length - 2; index >= 0 && bytes < maxBytes && lines < maxLines; index--) {
    const segment = await keyValueStore.getItem(SEGMENT_PREFIX + ids[index]).catch(() => null);
    if (!segment) continue;
    parts.unshift(segment);
    bytes += utf8ByteLength(segment) + 1;
    lines += countLines(segment);
  }
  return tailLines(parts.join('\n'), maxBytes, maxLines);
}

/** Silences the console's warnings and errors for good: they would pass the redaction by. */
export function installConsoleCapture(): void {
  console.warn = ignore;
  console.error = ignore;
}

function ignore(): void {}

async function flush(): Promise<void> {
  const taken = pending;
  pending = [];
  try {
    ring ??= await load();
    if (taken.length > 0) ring = await append(ring, taken.map(formatLine));
  } catch {
    pending = [...taken, ...pending].slice(-MAX_PENDING_LINES);
  }
}

/** Fails when the store can't be read: starting anew then would orphan everything that it holds. */
async function load(): Promise<Ring> {
  const ids = parseIds(await keyValueStore.getItem(INDEX_KEY));
  const newest = ids.at(-1);
  const text = newest === undefined ? '' : ((await keyValueStore.getItem(SEGMENT_PREFIX + newest)) ?? '');
  return { ids, text, bytes: utf8ByteLength(text) };
}

function parseIds(index: string | null): number[] {
  const ids = parseRecord(index)?.ids;
  return Array.isArray(ids) ? ids.filter(Number.isFinite) : [];
}

/** Stores the lines in one write and returns the new ring. Where the write fails, the store still holds the old one. */
async function append(current: Ring, lines: string[]): Promise<Ring> {
  const ids = current.ids.length > 0 ? [...current.ids] : [Date.now()];
  const segments = new Map<number, string>();
  let { text, bytes } = current;
  for (const line of lines) {
    const size = utf8ByteLength(line) + 1;
    if (text && bytes + size > APP_LOG_SEGMENT_BYTES) {
      segments.set(ids.at(-1)!, text);
      ids.push(Math.max(Date.now(), ids.at(-1)! + 1));
      text = '';
      bytes = 0;
    }
    text += text ? `\n${line}` : line;
    bytes += size;
  }
  segments.set(ids.at(-1)!, text);

  const dropped = ids.splice(0, Math.max(0, ids.length - APP_LOG_MAX_SEGMENTS));
  for (const id of dropped) segments.delete(id);
  await keyValueStore.multiSet([
    ...[...segments].map(([id, segment]) => [SEGMENT_PREFIX + id, segment] as const),
    [INDEX_KEY, JSON.stringify({ ids })],
  ]);
  if (dropped.length > 0) {
    // A segment that stays behind only takes up room.
    await keyValueStore.multiRemove(dropped.map((id) => SEGMENT_PREFIX + id)).catch(() => undefined);
  }
  return { ids, text, bytes };
}

const LINE_BREAK = /(?<!\s)\s*[\r\n]\s*/g;

function formatLine({ at, level, tag, message }: PendingLine): string {
  const scrubbed = scrubLogText(message.replace(LINE_BREAK, ' | '));
  const cut = scrubbed.length > MAX_MESSAGE_LENGTH ? `${scrubbed.slice(0, MAX_MESSAGE_LENGTH)}…` : scrubbed;
  return `${localTime(at)} ${level.toUpperCase().padEnd(5)} [${scrubLogText(tag)}] ${cut}`;
}

function textOf(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (value instanceof Error) {
    const stack = value.stack ? ` ${value.stack.split('\n').slice(0, 6).join(' | ')}` : '';
    return `${value.name}: ${value.message}${stack}`;
  }
  if (typeof value !== 'object') return String(value);
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

function localTime(at: Date): string {
  const time = `${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}:${twoDigits(at.getSeconds())}`;
  const ahead = -at.getTimezoneOffset();
  const offset = `${twoDigits(Math.floor(Math.abs(ahead) / 60))}:${twoDigits(Math.abs(ahead) % 60)}`;
  return `${localDay(at)}T${time}.${String(at.getMilliseconds()).padStart(3, '0')}${ahead < 0 ? '-' : '+'}${offset}`;
}

function countLines(text: string): number {
  return text.split('\n').length;
}
