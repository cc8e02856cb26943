/*
 * Sends the requests about the user's account: guest registration, profile reads and edits,
 * logout, deletion and protected operations. Several go through resultOf, with a mapper that turns
 * the answer's data into an app record; the others read the envelope themselves. Failures come
 * back as result objects, except that logoutCurrentSession drops them and accessOperationRequest
 * throws. Registration also stores the tokens it receives, and the deletion and checkout email
 * calls are tied to a session epoch.
 */
import { normalizeMobileMe, resolveSessionRole, storeTokens } from '@/api/accountRecords';
import { handleError, type ApiEnvelope, type ApiResult } from '@/api/result';
import { asRecord, firstString, stringFrom } from '@/tools/jsonRecord';
import { api } from '@/api/transport';
import {
  operationRequestConfig,
  operationTransportError,
  type OperationRequest,
} from '@/core/operationRequests';
import { BUILD_ENV } from '@/core/config';
import type { GuestRegistration, MobileMe, User } from '@/core/records';
import { storage } from '@/core/storage';
import { normalizeUser } from '@/core/userRecord';

import { resultOf } from './envelope';

export interface AccountDeletionStatus {
  /** Days until an accepted deletion is carried out. */
  target_days: number;
  /**
   * A plain status read is accepted without this part, but a confirmed deletion must bring a
   * receipt in it.
   */
  request?: { status: string; due_at?: string; receipt: string };
  apple_linked?: boolean;
}

/** Registers this installation as a guest, or finds the guest it was before. */
export function registerAppUser(
  installationId: string,
  deviceType: string,
  deviceName: string,
  appVersion: string,
): Promise<ApiResult<GuestRegistration>> {
  const body = {
    device_key: installationId,
    device_id: installationId,
    device_type: deviceType,
    device_name: deviceName,
    app_version: appVersion,
  };
  // The mapper here does more than convert: it also saves the session, which is why it is
  // asynchronous.
  return resultOf(api.failoverPost('/devices/register/', body, { timeout: 6000 }), async (data) => {
    const answer = asRecord(data);
    const token = firstString(answer, ['accessToken', 'access_token', 'token', 'access']);
    // Thrown before storeTokens runs, so an answer without an access token leaves the stored
    // tokens as they were.
    if (!token) throw new Error('Сервер не вернул access token после регистрации устройства');
    const refreshToken = firstString(answer, ['refreshToken', 'refresh_token']);
    const me = answer?.me ? (normalizeMobileMe(answer.me) ?? undefined) : undefined;
    const user = asRecord(answer?.user) ?? asRecord(asRecord(answer?.me)?.user);
    // One date serves both trial_end and expires_at: the answer's own field first, then the
    // subscription's expiry from the nested me record, else null.
    const trialEnd =
      firstString(answer, ['trial_end', 'trialEnd', 'expires_at']) ?? me?.subscription.expiresAt ?? null;

    // Awaited before the result is built, so a caller that sees success can rely on the tokens
    // being stored.
    await storeTokens(token, refreshToken);
    return {
      guest_id:
        firstString(answer, ['guest_id', 'guestId']) ??
        firstString(user, ['id', 'deviceId']) ??
        installationId,
      token,
      ...(refreshToken && { refreshToken }),
      trial_end: trialEnd,
      expires_at: trialEnd,
      ...(me && { me }),
    };
  });
}

export function getMobileMe(): Promise<ApiResult<MobileMe>> {
  const params = { platform: 'android', app_version: BUILD_ENV.APP_VERSION || '' };
  return resultOf(
    api.hedgedGet('/me/', { params, timeout: 6000 }),
    (data) => normalizeMobileMe(data) ?? undefined,
    'Неверный формат ответа /me',
  );
}

export function getUser(): Promise<ApiResult<User>> {
  return resultOf(api.hedgedGet('/user/me/', { timeout: 6000 }), (data) => {
    const user = normalizeUser(data);
    // The role in the record isn't final: resolveSessionRole weighs it together with the account
    // session.
    return user ? { ...user, role: resolveSessionRole(user.role, user.accountSession) } : undefined;
  });
}

export function updateUserName(name: string): Promise<ApiResult> {
  return resultOf(api.patch('/user/update_name/', { name }));
}

export function updateUserEmail(email: string): Promise<ApiResult> {
  return resultOf(
    api.patch('/user/update_email/', { email }, { timeout: 8000 }),
    undefined,
    'Не удалось обновить email',
  );
}

/** Where the account stands, for callers that need no more than a guest's card. */
export async function getAppUserStatus() {
  const me = await getMobileMe();
  if (!me.success) return handleError(new Error(me.error || 'Не удалось получить статус'));
  const { user, subscription, account } = me.data;
  const trialEnd = stringFrom(account?.trial_ends_at);
  const data = {
    guest_id: stringFrom(user.id) ?? (subscription.id || 'guest'),
    trial_days_left: subscription.daysLeft,
    trial_end: trialEnd ?? subscription.expiresAt ?? new Date().toISOString(),
    is_active: subscription.isActive,
  };
  return { success: true as const, data };
}

/**
 * The caller supplies the epoch, so the email is tied to the session in which it was entered and
 * not to whichever one is current when the call runs.
 */
export async function saveCheckoutEmail(email: string, epoch: number): Promise<ApiResult<{ email: string }>> {
  try {
    const { data: body } = await api.post(
      '/auth/checkout-email/',
      { email },
      { timeout: 8000, _requiredSessionEpoch: epoch },
    );
    const usable = body?.success && typeof body.data?.email === 'string';
    return usable ? { success: true, data: body.data } : { success: false };
  } catch (failure) {
    return handleError(failure);
  }
}

/**
 * Tells the backend that the session ends; signing out here doesn't depend on it. It waits four seconds at most:
 * half of them for each origin.
 */
export async function logoutCurrentSession(): Promise<void> {
  await api.post('/auth/logout/', {}, { timeout: 2000 }).catch(() => undefined);
}

export async function accountDeletion(confirm = false): Promise<ApiResult<AccountDeletionStatus>> {
  // Read before the request goes out, so a deletion stays bound to the session that asked for it.
  const options = { timeout: 8000, _requiredSessionEpoch: storage.getSessionEpoch() };
  try {
    const { data: body } = await (confirm
      ? api.post('/account/deletion/', { confirm: true }, options)
      : api.get('/account/deletion/', options));
    const status = body?.success === true ? body.data : null;
    // A null status fails the integer test first, so status.request is not reached on null. For
    // example, { target_days: 30 } passes a plain read and fails a confirmed one, while 30.5 fails
    // both.
    const usable = Number.isSafeInteger(status?.target_days) && (!confirm || status.request?.receipt);
    return usable ? { success: true, data: status } : { success: false };
  } catch (failure) {
    return handleError(failure);
  }
}

/** Sends a protected operation. Gives the answer's body as it came, or fails with an `AccessOperationError`. */
export async function accessOperationRequest(request: OperationRequest): Promise<ApiEnvelope> {
  // Built outside the try, so an error in the request itself reaches the caller unchanged and
  // isn't converted into a transport error.
  const config = operationRequestConfig(request);
  try {
    return (await api.request(config)).data;
  } catch (failure) {
    throw operationTransportError(failure);
  }
}
