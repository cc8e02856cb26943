import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { isWithinLast, isWithinNext } from '@/tools/dates';
import { asRecord, parseRecord } from '@/tools/jsonRecord';
import { createSerialChain } from '@/tools/serialChain';
import { keyValueStore } from '@/platform/keyValueStore';

export const SAME_CODE_INTERVAL_MS = 600_000;
export const MAX_REPORTS_PER_DAY = 20;
const SERVER_BLOCK_MS = 900_000;
const KEY = APP_STORAGE_KEYS.diagnosticsThrottle;

export interface DiagnosticsThrottleState {
  /** The local day that the counters are for, such as "2026-3-1". */
  day: string;
  count: number;
  /** When each code was last accepted. */
  byCode: Record<string, number>;
  /** The backend asked for silence until then. */
  blockedUntil?: number;
}

export type ThrottleRefusal = 'skipped_server_backoff' | 'skipped_throttled' | 'skipped_daily_limit';

type ThrottleDecision =
  { accepted: true; state: DiagnosticsThrottleState } | { accepted: false; reason: ThrottleRefusal };

/** Whether a report may be raised now, and the state to keep when it is. */
export function evaluateThrottle(
  stored: DiagnosticsThrottleState | null,
  code: string,
  now: number,
): ThrottleDecision {
  const { day, count, byCode, blockedUntil } = stateFor(stored, now);
  if (isServerBlock(blockedUntil, now)) return { accepted: false, reason: 'skipped_server_backoff' };
  const recent = Object.entries(byCode).filter(([, at]) => isWithinLast(SAME_CODE_INTERVAL_MS, at, now));
  if (recent.some(([name]) => name === code)) return { accepted: false, reason: 'skipped_throttled' };
  if (count >= MAX_REPORTS_PER_DAY) return { accepted: false, reason: 'skipped_daily_limit' };
  return {
    accepted: true,
    state: { day, count: count + 1, byCode: { ...Object.fromEntries(recent), [code]: now }, blockedUntil },
  };
}

const inOrder = createSerialChain();

/** Takes one of the day's reports; the reason when there is none to take. */
export function takeReportSlot(code: string): Promise<ThrottleRefusal | null> {
  return inOrder(async () => {
    const decision = evaluateThrottle(await readState(), code, Date.now());
    if (!decision.accepted) return decision.reason;
    await writeState(decision.state);
    return null;
  });
}

export function noteServerThrottle(): Promise<void> {
  return inOrder(async () => {
    const now = Date.now();
    await writeState({ ...stateFor(await readState(), now), blockedUntil: now + SERVER_BLOCK_MS });
  });
}

export function isBlockedByServer(): Promise<boolean> {
  return inOrder(async () => isServerBlock((await readState())?.blockedUntil));
}

function isServerBlock(until = 0, now = Date.now()): boolean {
  return isWithinNext(SERVER_BLOCK_MS, until, now);
}

/** Every day starts with new counters; the backend's wish outlives the night. */
function stateFor(stored: DiagnosticsThrottleState | null, now: number): DiagnosticsThrottleState {
  const date = new Date(now);
  const day = `${date.getFullYear()}-${date.getMonth() + 1}-${date.getDate()}`;
  return stored?.day === day ? stored : { day, count: 0, byCode: {}, blockedUntil: stored?.blockedUntil };
}

async function readState(): Promise<DiagnosticsThrottleState | null> {
  const record = parseRecord(await keyValueStore.getItem(KEY).catch(() => null));
  if (!record) return null;
  return {
    day: String(record.day),
    count: Number(record.count) || 0,
    byCode: (asRecord(record.byCode) ?? {}) as Record<string, number>,
    blockedUntil: Number(record.blockedUntil) || undefined,
  };
}

function writeState(state: DiagnosticsThrottleState): Promise<void> {
  return keyValueStore.setItem(KEY, JSON.stringify(state)).catch(() => undefined);
}
