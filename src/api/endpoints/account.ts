import { normalizeMobileMe, persistMobileSessionTokens, resolveSessionRole } from '@/api/accountRecords';
import { asRecord, firstString, stringFrom } from '@/api/result';
import type { ApiEnvelope, ApiResult, JsonRecord } from '@/api/result';
import { api, handleError, resultOf } from '@/api/transport';
import { TransportFailure } from '@/api/http';
import { operationRequestConfig, operationTransportError } from '@/core/accessOperations';
import type { OperationRequest } from '@/core/accessOperations';
import { BUILD_ENV } from '@/core/config';
import { getDeviceId, getDeviceName, getDeviceType } from '@/core/identity';
import type { BackendSession, GuestRegistration, MobileMe, SessionRole, User } from '@/core/records';
import { storage } from '@/core/storage';
import { computeDaysLeftFromExpiresAt, normalizeSubscription } from '@/core/subscription';

import { explainedOf } from './envelope';

/** A sign-in answer: every field as sent, with the session's own fields laid over them. */
export type SignInAnswer = Omit<BackendSession, 'accessToken'> & { accessToken?: string } & JsonRecord;

export interface TelegramLoginStatus {
  /** "linked" and "expired" end the wait; anything else is still pending. */
  status?: string;
  accessToken?: string;
  refreshToken?: string;
  user?: User;
  subscription?: unknown;
  role: SessionRole;
}

export interface TelegramLinkStatus {
  status?: string;
  accessToken?: string;
  refreshToken?: string;
}

export interface AccountDeletionStatus {
  /** Days until an accepted deletion is carried out. */
  target_days: number;
  request?: { status: string; due_at: string; receipt: string };
  apple_linked?: boolean;
}

const SIGN_IN_MS = 25_000;
const SEND_CODE_MS = 30_000;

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
  return resultOf(api.failoverPost('/devices/register/', body, { timeout: 6000 }), async (data) => {
    const answer = asRecord(data);
    const token = firstString(answer, ['accessToken', 'access_token', 'token', 'access']);
    if (!token) throw new Error('Сервер не вернул access token после регистрации устройства');
    const refreshToken = firstString(answer, ['refreshToken', 'refresh_token']);
    const me = answer?.me ? (normalizeMobileMe(answer.me) ?? undefined) : undefined;
    const user = asRecord(answer?.user) ?? asRecord(asRecord(answer?.me)?.user);
    const trialEnd =
      firstString(answer, ['trial_end', 'trialEnd', 'expires_at']) ?? me?.subscription.expiresAt ?? null;

    await storage.setAuthToken(token);
    if (refreshToken) await storage.setRefreshToken(refreshToken);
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
  return resultOf(api.hedgedGet('/user/me/', { timeout: 6000 }), (user) => ({
    ...user,
    role: resolveSessionRole(user.role, user.accountSession),
  }));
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
    trial_days_left: subscription.daysLeft ?? computeDaysLeftFromExpiresAt(trialEnd),
    trial_end: trialEnd ?? subscription.expiresAt ?? new Date().toISOString(),
    is_active: subscription.isActive,
  };
  return { success: true as const, data };
}

export function authenticateWithToken(token: string): Promise<ApiResult<BackendSession>> {
  return resultOf(
    async () => api.post('/auth/telegram/', { token, ...(await signInFields()) }, { timeout: SIGN_IN_MS }),
    async (answer) => {
      const accessToken = await persistMobileSessionTokens(answer);
      if (!accessToken) throw new Error('Сервер не вернул access token');
      return {
        user: answer.user,
        subscription: answer.subscription,
        accessToken,
        ...refreshTokenOf(answer),
        role: roleOf(answer),
      };
    },
    'Неверный формат ответа от сервера',
  );
}

/** Turns the guest account into one that a Telegram user signs in to. */
export function convertAppUser(telegramToken: string): Promise<ApiResult<SignInAnswer>> {
  return resultOf(
    api.post('/app-user/convert/', { telegram_token: telegramToken }, { timeout: 30_000 }),
    async (answer) => {
      const accessToken = typeof answer.accessToken === 'string' ? answer.accessToken.trim() : '';
      if (accessToken) await storage.setAuthToken(accessToken);
      return { ...answer, role: roleOf(answer) };
    },
  );
}

export function getTelegramLinkToken(): Promise<ApiResult<{ link_token: string }>> {
  return resultOf(
    api.post('/app-user/telegram-link-token/'),
    undefined,
    'Не удалось получить токен привязки',
  );
}

export function getTelegramLoginStatus(linkToken: string): Promise<ApiResult<TelegramLoginStatus>> {
  return resultOf(
    async () => {
      const deviceId = await getDeviceId().catch(() => null);
      const body = {
        link_token: linkToken,
        account_session_only: true,
        ...(deviceId && { device_id: deviceId }),
        device_type: getDeviceType(),
      };
      return api.post('/app-user/telegram-login-status/', body, { timeout: 10_000 });
    },
    (answer) => ({ ...answer, role: resolveSessionRole(answer.role, answer.accountSession) }),
    'Не удалось получить статус входа через Telegram',
  );
}

export function createTelegramLink(): Promise<ApiResult<{ status?: string; token?: string; url?: string }>> {
  return resultOf(
    api.post('/web/telegram-link/', {}, { timeout: 10_000 }),
    undefined,
    'Не удалось создать ссылку привязки Telegram',
  );
}

export function getTelegramLinkStatus(token: string): Promise<ApiResult<TelegramLinkStatus>> {
  return resultOf(
    api.post('/web/telegram-link/status/', { token }, { timeout: 10_000 }),
    undefined,
    'Не удалось получить статус привязки Telegram',
  );
}

export function authEmailStart(email: string): Promise<ApiResult<JsonRecord>> {
  return explainedOf(
    () => api.post('/auth/email/start/', { email }, { timeout: SEND_CODE_MS }),
    (data) => data,
    { formatText: 'Ошибка отправки', dataOptional: true },
  );
}

export function authEmailVerify(email: string, code: string): Promise<ApiResult<SignInAnswer>> {
  return resultOf(
    async () =>
      api.post('/auth/email/verify/', { email, code, ...(await signInFields()) }, { timeout: SIGN_IN_MS }),
    async (answer) => ({
      ...answer,
      accessToken: (await persistMobileSessionTokens(answer)) ?? answer.accessToken ?? answer.access_token,
      ...refreshTokenOf(answer),
      subscription: normalizeSubscription(answer.subscription) ?? answer.subscription,
      role: roleOf(answer),
    }),
    'Неверный ответ verify',
  );
}

/** Signs in with the token of an e-mail link. The tokens are the caller's to store. */
export function authEmailComplete(token: string): Promise<ApiResult<SignInAnswer>> {
  return explainedOf(
    async () =>
      api.post('/auth/email/complete/', { token, ...(await signInFields()) }, { timeout: SIGN_IN_MS }),
    (answer) => ({
      ...answer,
      accessToken: answer.accessToken ?? answer.access_token,
      subscription: normalizeSubscription(answer.subscription) ?? answer.subscription,
      role: roleOf(answer),
    }),
    { formatText: 'Неверный или просроченный токен' },
  );
}

export function authSocial(
  provider: string,
  identityToken: string,
  email?: string | null,
  name?: string | null,
): Promise<ApiResult<SignInAnswer>> {
  return explainedOf(
    async () => {
      const identity = { provider, identity_token: identityToken, email, name };
      return api.post('/auth/social/', { ...identity, ...(await signInFields()) }, { timeout: SIGN_IN_MS });
    },
    async (answer) => ({
      ...answer,
      accessToken: (await persistMobileSessionTokens(answer)) ?? answer.accessToken ?? answer.access_token,
      ...refreshTokenOf(answer),
      role: roleOf(answer),
    }),
    { formatText: 'Ошибка социального входа' },
  );
}

/** Sends a code to an address that the account is to get. Failures carry only a code. */
export async function emailBindStart(email: string): Promise<ApiResult<{ challenge_id: string }>> {
  const answer = await resultOf(
    api.post('/auth/email-bind/start/', { email }, { timeout: SEND_CODE_MS }),
    (data) => (typeof data.challenge_id === 'string' ? data : undefined),
  );
  return answer.success ? answer : { success: false, errorCode: 'EMAIL_BIND_START_FAILED' };
}

/** Either another account's session, which the address belongs to, or the confirmation that it was added. */
export type EmailBinding = SignInAnswer | { switched_account: false; emailVerified: true; email: string };

export async function emailBindVerify(challengeId: string, code: string): Promise<ApiResult<EmailBinding>> {
  try {
    const deviceId = await getDeviceId();
    const { data: body } = await api.post(
      '/auth/email-bind/verify/',
      { challenge_id: challengeId, code },
      { timeout: SIGN_IN_MS, headers: { 'X-Device-Id': deviceId } },
    );
    const data = body?.success ? asRecord(body.data) : null;
    if (data?.user && data.accessToken) {
      const subscription = normalizeSubscription(data.subscription) ?? data.subscription;
      return { success: true, data: { ...data, subscription, role: roleOf(data) } as SignInAnswer };
    }
    if (data?.switched_account === false && data.emailVerified === true) {
      const email = data.email as string;
      return { success: true, data: { switched_account: false, emailVerified: true, email } };
    }
  } catch (failure) {
    const answer = failure instanceof TransportFailure ? failure.response : undefined;
    if (answer?.status === 409 && asRecord(answer.data)?.code === 'email_conflict') {
      return { success: false, errorCode: 'email_conflict' };
    }
  }
  return { success: false, errorCode: 'EMAIL_BIND_VERIFY_FAILED' };
}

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

/** Tells the backend that the session ends; signing out here doesn't depend on it. */
export async function logoutCurrentSession(): Promise<void> {
  await api.post('/auth/logout/', {}, { timeout: 4000 }).catch(() => undefined);
}

export async function accountDeletion(confirm = false): Promise<ApiResult<AccountDeletionStatus>> {
  const options = { timeout: 8000, _requiredSessionEpoch: storage.getSessionEpoch() };
  try {
    const { data: body } = await (confirm
      ? api.post('/account/deletion/', { confirm: true }, options)
      : api.get('/account/deletion/', options));
    const status = body?.success === true ? body.data : null;
    const usable = Number.isSafeInteger(status?.target_days) && (!confirm || status.request?.receipt);
    return usable ? { success: true, data: status } : { success: false };
  } catch (failure) {
    return handleError(failure);
  }
}

/** The way of every protected operation: the answer's body unread, or an `AccessOperationError`. */
export async function accessOperationRequest(request: OperationRequest): Promise<ApiEnvelope> {
  const config = operationRequestConfig(request);
  try {
    return (await api.request(config)).data;
  } catch (failure) {
    throw operationTransportError(failure);
  }
}

async function signInFields() {
  const [deviceId, deviceName] = await Promise.all([getDeviceId(), getDeviceName()]);
  return {
    account_session_only: true,
    device_id: deviceId,
    device_type: getDeviceType(),
    device_name: deviceName,
  };
}

function roleOf(answer: JsonRecord): SessionRole {
  const role = firstString(answer, ['role', 'user_role', 'device_role']);
  return resolveSessionRole(role, answer.accountSession);
}

function refreshTokenOf(answer: JsonRecord): { refreshToken?: string } {
  const refreshToken = answer.refreshToken ?? answer.refresh_token;
  return refreshToken ? { refreshToken: String(refreshToken) } : {};
}
