import { twoDigits } from '@/tools/dates';
import { readTunnelStatus } from './nativeBridge';

/** When the running tunnel started, in seconds since the epoch; null when the native side doesn't know. */
export async function fetchNativeSessionStartedAt(): Promise<number | null> {
  const status = await readTunnelStatus();
  const startedAt = status?.isConnected ? status.sessionStartedAt : null;
  return typeof startedAt === 'number' && startedAt > 0 ? startedAt : null;
}

export function sessionStartedAtFromDate(date: Date | null | undefined): number | null {
  const seconds = date ? Math.floor(date.getTime() / 1000) : 0;
  return seconds > 0 ? seconds : null;
}

/** The tunnel's own start time, or else the machine's record of it. Only for a tunnel that is connected. */
export async function resolveAuthoritativeSessionStartedAt(
  connectedAt: Date | null | undefined,
): Promise<number | null> {
  return (await fetchNativeSessionStartedAt()) ?? sessionStartedAtFromDate(connectedAt);
}

/** "01:05:09", always with hours. */
export function formatVpnSessionClock(seconds: number): string {
  const { hours, rest } = clockParts(seconds);
  return `${twoDigits(hours)}:${rest}`;
}

/** "1:05:09", and "05:09" during the first hour. */
export function formatConnectionTime(seconds: number): string {
  const { hours, rest } = clockParts(seconds);
  return hours > 0 ? `${hours}:${rest}` : rest;
}

function clockParts(seconds: number): { hours: number; rest: string } {
  const whole = Math.max(0, Math.floor(seconds) || 0);
  const minutes = Math.floor(whole / 60) % 60;
  return { hours: Math.floor(whole / 3600), rest: `${twoDigits(minutes)}:${twoDigits(whole % 60)}` };
}
