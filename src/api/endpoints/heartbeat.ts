import { TransportFailure } from '@/api/http';
import { handleError } from '@/api/result';
import type { ApiResult } from '@/api/result';
import { api } from '@/api/transport';
import { getDeviceId } from '@/core/identity';
import { storage } from '@/core/storage';
import { isWithinLast } from '@/tools/dates';

type ReportedVpnState = 'connected' | 'disconnected' | null;

/** Less than the minute between two reports: timers may fire some milliseconds early. */
const SPACING_MS = 59_500;
const FIRST_RETRY_MS = 5_000;
const LONGEST_RETRY_MS = 300_000;
const DONE = { success: true as const, data: null };

let lastHeartbeatAt = 0;
let lastHeartbeatVpnState: ReportedVpnState = null;
/** Counts the reports with a state: only what the newest one says may be sent again. */
let newestReport = 0;
/** Requests in a row that got no answer. */
let unansweredReports = 0;
let retryTimer: ReturnType<typeof setTimeout> | null = null;

/**
 * Tells the backend that this device is in use, and whether its tunnel is up. Repeats of a known state are sent
 * once a minute at most; a state that didn't get through is sent again until it does or a newer one replaces it.
 */
export async function touchCurrentDeviceActivity(
  vpnState: ReportedVpnState = null,
  { force = false }: { force?: boolean } = {},
): Promise<ApiResult<null>> {
  const changed = vpnState !== null && vpnState !== lastHeartbeatVpnState;
  const urgent = force || changed;
  if (!urgent && isWithinLast(SPACING_MS, lastHeartbeatAt)) return DONE;

  lastHeartbeatAt = Date.now();
  if (vpnState !== null) {
    lastHeartbeatVpnState = vpnState;
    newestReport += 1;
    cancelRetry();
  }
  const report = newestReport;
  const isSameSession = storage.sameSession();
  try {
    const body = { device_id: await getDeviceId(), ...(vpnState !== null && { vpn_state: vpnState }) };
    await api.post('/devices/heartbeat/', body, { timeout: 8000 });
    unansweredReports = 0;
    return DONE;
  } catch (failure) {
    const unanswered = !(failure instanceof TransportFailure && failure.response);
    unansweredReports = unanswered ? unansweredReports + 1 : 0;
    if (report === newestReport) {
      lastHeartbeatAt = 0;
      lastHeartbeatVpnState = null;
      if (urgent && unanswered && !retryTimer) scheduleRetry(vpnState, isSameSession);
    }
    return handleError(failure);
  }
}

function scheduleRetry(vpnState: ReportedVpnState, isSameSession: () => boolean): void {
  const pause = Math.min(FIRST_RETRY_MS * 2 ** (unansweredReports - 1), LONGEST_RETRY_MS);
  retryTimer = setTimeout(() => {
    retryTimer = null;
    if (!isSameSession()) return;
    void touchCurrentDeviceActivity(vpnState, { force: true });
  }, pause);
}

function cancelRetry(): void {
  if (retryTimer) clearTimeout(retryTimer);
  retryTimer = null;
}
