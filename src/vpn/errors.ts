import { appLog } from '@/core/appLog';
import { i18n } from '@/i18n/i18n';
import type { TextPart } from '@/i18n/textKey';
import { VPNError, type DisconnectCause, type VPNErrorCode } from './types';

/** An error with one of the "vpnErrors" texts, in the language of the moment. */
export function vpnError(
  code: VPNErrorCode,
  text: TextPart<'vpnErrors.'>,
  { retryable = true, ...values }: { retryable?: boolean; ms?: number; reason?: string } = {},
): VPNError {
  return new VPNError(code, i18n.t(`vpnErrors.${text}`, values), retryable);
}

export function cancelledError(): VPNError {
  return vpnError('CANCELLED', 'cancelled', { retryable: false });
}

/** What an unexpected error says of itself is for the log, not for the user. */
export function normalizeVpnError(raised: unknown, fallback: VPNErrorCode): VPNError {
  if (raised instanceof VPNError) return raised;
  appLog.warn('vpn', `${fallback}: ${String(raised)}`);
  return vpnError(
    fallback,
    fallback === 'DISCONNECTION_FAILED' ? 'disconnectionTimeout' : 'connectionFailed',
  );
}

const CAUSES: ReadonlyMap<string, DisconnectCause> = new Map([
  ['user', 'user'],
  ['serverFailure', 'serverFailure'],
  ['system', 'system'],
  ['configChanged', 'configChanged'],
  ['unknown', 'unknown'],
  ['control_traffic_failed', 'controlTrafficFailed'],
  ['CONTROL_TRAFFIC_FAILED', 'controlTrafficFailed'],
  ['access_not_active', 'accessNotActive'],
  ['ACCESS_NOT_ACTIVE', 'accessNotActive'],
  ['subscription_expired', 'accessNotActive'],
]);

export function normalizeDisconnectCause(raw: string | undefined): DisconnectCause {
  return CAUSES.get(raw ?? '') ?? 'unknown';
}

/** What a connect failed with when the native side stopped the tunnel before it was up. */
export function errorForStoppedConnect(cause: DisconnectCause): VPNError {
  switch (cause) {
    case 'accessNotActive':
      return accessNotActiveError();
    case 'controlTrafficFailed':
      return vpnError('CONTROL_TRAFFIC_FAILED', 'controlTrafficFailed');
    case 'system':
    case 'unknown':
      return vpnError('NATIVE_TUNNEL_UNSTABLE', 'systemStoppedBeforeConnect');
    case 'serverFailure':
      return vpnError('CONNECTION_FAILED', 'serverFailure');
    case 'user':
    case 'configChanged':
      return vpnError('CONNECTION_FAILED', 'tunnelStoppedBeforeConnect');
  }
}

export function accessNotActiveError(): VPNError {
  return vpnError('ACCESS_NOT_ACTIVE', 'accessNotActive', { retryable: false });
}
