import { normalizeRole, persistMobileSessionTokens } from '@/api/accountRecords';
import type { BackendRequest } from '@/api/http';
import { handleError, type ApiEnvelope, type ApiFailure, type ApiResult } from '@/api/result';
import { asRecord, firstString } from '@/tools/jsonRecord';
import { api } from '@/api/transport';
import { getInviteClaimNonce } from '@/core/identity';
import type { SessionRole } from '@/core/records';
import { storage } from '@/core/storage';

import { ownerCheck } from './devices';
import { resultOf } from './envelope';

/** A session that another device of the account let in. */
export interface SessionGrant {
  /** As the backend sent them. */
  user: unknown;
  subscription: unknown;
  accessToken: string;
  refreshToken?: string;
  role: SessionRole;
}

export interface TvPairingChallenge {
  /** 32 lower-case hexadecimal digits; travels in the QR code. */
  challenge: string;
  /** 64 lower-case hexadecimal digits; only the TV knows them. */
  secret: string;
  /** Seconds. */
  expires_in: number;
}

export async function createDeviceInvite(): Promise<ApiResult<{ code: string }>> {
  const { refusal, currentId } = await ownerCheck('Только владелец может создавать приглашения');
  if (refusal) return refusal;
  const headers = { 'Idempotency-Key': currentId ? `invite:${currentId}` : undefined };
  return resultOf(
    api.post('/device-invites/', undefined, { timeout: 10_000, headers }),
    // As text, since the screen spells it out digit by digit.
    ({ code }) => (code ? { code: String(code) } : undefined),
    'Не удалось создать код',
  );
}

/** Joins the account whose owner made the code, and remembers the session's tokens, role and device. */
export function claimDeviceInvite(
  code: string,
  deviceId: string,
  deviceName: string,
  deviceType: string,
): Promise<ApiResult<SessionGrant>> {
  return resultOf(
    async () => {
      const nonce = await getInviteClaimNonce(code, deviceId);
      const body = { code, device_id: deviceId, device_name: deviceName, device_type: deviceType };
      return api.post('/device-invites/claim/', body, {
        timeout: 30_000,
        headers: { 'X-Claim-Nonce': nonce },
      });
    },
    async (answer) => {
      const accessToken = await persistMobileSessionTokens(answer);
      if (!accessToken) throw new Error('Отсутствует access token в ответе claim');
      // A claim takes the role text at its word, unlike the other sign-ins.
      const role = normalizeRole(firstString(answer, ['role', 'user_role', 'device_role']), 'child');
      await storage.setUserRole(role);
      await storage.setCurrentDeviceId(deviceId);
      const refreshToken = answer.refreshToken ?? answer.refresh_token;
      return {
        user: answer.user,
        subscription: answer.subscription,
        accessToken,
        ...(refreshToken && { refreshToken: String(refreshToken) }),
        role,
      };
    },
    'Неверный ответ claim',
  );
}

type PairingAnswer<T> = ApiEnvelope<T> | ApiFailure;

export function startTvPairing(
  deviceId: string,
  deviceName: string,
  signal?: AbortSignal,
): Promise<PairingAnswer<TvPairingChallenge>> {
  return tvPairingRequest('start', { device_id: deviceId, device_name: deviceName }, signal);
}

/** Answers without `accessToken` until the owner has approved the TV. */
export function pollTvPairing(
  challenge: string,
  secret: string,
  deviceId: string,
  signal?: AbortSignal,
): Promise<PairingAnswer<Partial<SessionGrant>>> {
  return tvPairingRequest('poll', { challenge, secret, device_id: deviceId }, signal);
}

export function previewTvPairing(
  challenge: string,
  signal?: AbortSignal,
): Promise<PairingAnswer<{ device_name?: string }>> {
  return tvPairingRequest('preview', { challenge }, signal);
}

export function approveTvPairing(challenge: string, signal?: AbortSignal): Promise<PairingAnswer<unknown>> {
  return tvPairingRequest('approve', { challenge }, signal);
}

/** The envelope of a 2xx answer as it came, or the failure as a result: the screens read codes and statuses. */
export async function tvPairingRequest<T = any>(
  step: 'start' | 'poll' | 'preview' | 'approve',
  body: object,
  signal?: AbortSignal,
): Promise<PairingAnswer<T>> {
  const request: BackendRequest = {
    method: 'POST',
    path: `/tv-pairing/${step}/`,
    body,
    timeout: 10_000,
    signal,
    _requiredSessionEpoch: storage.getSessionEpoch(),
    // Sent again after a lost answer, an approval would be refused as one that was given already.
    _fallbackTried: step === 'approve',
  };
  try {
    const { data: answer } = await api.request(request);
    // A proxy's page, for one, is no answer of the service.
    return asRecord(answer) ? answer : handleError(new Error('Неверный формат ответа'));
  } catch (failure) {
    return handleError(failure);
  }
}
