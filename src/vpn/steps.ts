import { cancelledError, normalizeVpnError } from './errors';
import type { VPNError, VPNErrorCode } from './types';

/** Settles like `work`, or fails with "CANCELLED" as soon as the signal fires. */
export function untilAborted<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const cancel = () => reject(cancelledError());
    if (signal.aborted) cancel();
    else signal.addEventListener('abort', cancel, { once: true });
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', cancel));
  });
}

/**
 * The result of a step, or the error that it ended with. Once the signal has fired that is "CANCELLED",
 * whatever the step makes of the interruption.
 */
export async function outcomeOf<T>(
  step: () => Promise<T>,
  signal: AbortSignal,
  fallback: VPNErrorCode,
): Promise<T | VPNError> {
  try {
    const value = await untilAborted(step(), signal);
    return signal.aborted ? cancelledError() : value;
  } catch (raised) {
    return signal.aborted ? cancelledError() : normalizeVpnError(raised, fallback);
  }
}

/** Waits for the end of `work`, however it ends. */
export async function settled(work: Promise<unknown>): Promise<void> {
  await work.catch(() => undefined);
}

/** Lets `work` go on by itself. */
export function ignoreFailure(work: Promise<unknown> | void): void {
  work?.catch(() => undefined);
}
