/*
 * Turns one move of the machine into a log line and a breadcrumb for the crash report. The line
 * names location and engine by id, the breadcrumb only the location's country.
 */
import { appLog } from '@/core/appLog';
import { addBreadcrumb } from '@/core/crashReporting';
import type { VPNContext, VPNState } from './types';

/** Leaves a trace of a move for whoever has to explain a failure later. */
export function recordTransition(previous: VPNState, state: VPNState, context: VPNContext): void {
  const { location, engineId, error, attempts } = context;
  const failed = state === 'error';
  // Parts without a value come out falsy and are filtered away, so a move without location or
  // engine leaves just `state idle → connecting`.
  const line = [
    `state ${previous} → ${state}`,
    location && `location=${location.id}`,
    engineId && `engine=${engineId}`,
    failed && error && `error=${error.code} retryable=${error.retryable}`,
    failed && error && `attempts=${attempts} msg=${error.message}`,
  ]
    .filter(Boolean)
    .join(' ');
  if (failed) appLog.error('vpn', line);
  else appLog.info('vpn', line);
  addBreadcrumb({
    category: 'vpn',
    message: `${previous} → ${state}`,
    level: failed ? 'error' : 'info',
    data: { server: location?.country, attempts },
  });
}
