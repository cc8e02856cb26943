import { apiService } from '@/api/apiService';
import { isWithinLast } from '@/tools/dates';
import { withTimeout } from '@/tools/withTimeout';
import { VPNNativeModule } from './nativeBridge';

const KEPT_FOR_MS = 20_000;
const STOP_LIMIT_MS = 5000;
const DEFAULT_INTERVAL_S = 60;

/** Raised when the account on the device changes: what was started before must not reach the native side. */
let generation = 0;
let lastSuccessAt = 0;
let running: Promise<boolean> | null = null;

/**
 * Gives the native module what it needs to report the device's presence by itself. True when it has it.
 * Calls made while one is running share its result; unforced ones do nothing shortly after a success.
 */
export async function refreshPresencePulse({ force = false } = {}): Promise<boolean> {
  if (!VPNNativeModule?.setPresencePulse) return false;
  if (running) return running;
  if (!force && isWithinLast(KEPT_FOR_MS, lastSuccessAt)) return true;

  const refresh = handOver()
    .catch(() => false)
    .finally(() => {
      if (running === refresh) running = null;
    });
  running = refresh;
  return refresh;
}

async function handOver(): Promise<boolean> {
  const mine = generation;
  const { data } = await apiService.getPulseToken();
  const apiBaseUrl = apiService.getApiBaseUrl();
  if (generation !== mine || !data?.registered || !data.token || !apiBaseUrl) return false;

  const { token, intervalSeconds } = data;
  const interval = intervalSeconds !== null && intervalSeconds > 0 ? intervalSeconds : DEFAULT_INTERVAL_S;
  await VPNNativeModule?.setPresencePulse?.({ token, apiBaseUrl, intervalSeconds: interval });
  if (generation !== mine) return false;
  lastSuccessAt = Date.now();
  return true;
}

/** Stops the pulse of the account that leaves the device. */
export async function clearPresencePulse(): Promise<void> {
  generation += 1;
  lastSuccessAt = 0;
  running = null;
  try {
    // A change of account waits for this call, which therefore has to end.
    await withTimeout(
      (async () => VPNNativeModule?.setPresencePulse?.(null))(),
      STOP_LIMIT_MS,
      () => undefined,
    );
  } catch {
    // The token expires by itself.
  }
}
