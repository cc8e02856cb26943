import { isPrivateXrayLine, scrubLogText, scrubNativeLogText, utf8ByteLength } from '@/core/logRedaction';
import { delay } from '@/tools/withTimeout';

/** How long the interface may have to wait for a slice of this work. */
const SLICE_MS = 8;
/** Longer lines are cleaned in parts. */
const LONG_LINE = 32_768;

interface LogTail {
  text: string;
  /** In UTF-8, each line with its break. */
  bytes: number;
}

interface TailLimits {
  maxBytes?: number;
  maxLines?: number;
}

/** How one line leaves the device; null leaves it out. */
interface Cleaning {
  keeps(line: string): boolean;
  clean(part: string): string;
}

const APP_LOG: Cleaning = { keeps: () => true, clean: scrubLogText };
const NATIVE_LOG: Cleaning = {
  keeps: (line) => line.trim() !== '' && !isPrivateXrayLine(line),
  clean: scrubNativeLogText,
};
const CLEANED: Cleaning = { keeps: () => true, clean: (part) => part };

/** A native module may answer null for a log that it doesn't have. */
export type LogText = string | null | undefined;

export const appLogTail = (log: LogText, limits: TailLimits) => tailOf(log, APP_LOG, limits);
export const nativeLogTail = (log: LogText, limits: TailLimits) => tailOf(log, NATIVE_LOG, limits);
/** For a text that has been cleaned already. */
export const cleanedTail = (log: string, limits: TailLimits) => tailOf(log, CLEANED, limits);

/**
 * The newest whole lines that fit, cleaned. Works from the end, so that nothing is cleaned in vain, and in
 * slices: megabytes of log take seconds on a phone that the user goes on using.
 */
async function tailOf(
  log: LogText,
  { keeps, clean }: Cleaning,
  { maxBytes = Infinity, maxLines = Infinity }: TailLimits,
): Promise<LogTail> {
  if (!log) return { text: '', bytes: 0 };
  const slices: string[] = [];
  let slice: string[] = [];
  let bytes = 0;
  let count = 0;
  let sliceEnd = Date.now() + SLICE_MS;

  const isOver = () => Date.now() >= sliceEnd;
  const breathe = async () => {
    if (slice.length > 0) slices.push(slice.reverse().join('\n'));
    slice = [];
    await delay(0);
    sliceEnd = Date.now() + SLICE_MS;
  };

  for (let end = log.length; end >= 0 && count < maxLines;) {
    const start = end === 0 ? 0 : log.lastIndexOf('\n', end - 1) + 1;
    const written = log.slice(start, log[end - 1] === '\r' ? end - 1 : end);
    end = start - 1;
    if (isOver()) await breathe();
    if (!keeps(written)) continue;

    let line = '';
    for (const part of partsOf(written)) {
      line += clean(part);
      if (isOver()) await breathe();
    }
    if (!line && count === 0) continue;
    const size = utf8ByteLength(line) + 1;
    if (bytes + size > maxBytes) {
      if (count > 0) break;
      // The newest line alone is too long: its end has to do.
      const rest = line.slice(-Math.floor(maxBytes / 3));
      return { text: rest, bytes: utf8ByteLength(rest) + 1 };
    }
    slice.push(line);
    bytes += size;
    count += 1;
  }
  if (slice.length > 0) slices.push(slice.reverse().join('\n'));
  return { text: slices.reverse().join('\n'), bytes };
}

/** Parts end after a comma that a blank follows: no secret, address or link goes on there. */
function partsOf(line: string): string[] {
  const parts: string[] = [];
  let start = 0;
  while (line.length - start > LONG_LINE) {
    const comma = line.indexOf(', ', start + LONG_LINE / 2);
    if (comma < 0) break;
    parts.push(line.slice(start, comma + 1));
    start = comma + 1;
  }
  parts.push(line.slice(start));
  return parts;
}
