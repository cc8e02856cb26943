/*
 * Sends the sign-in requests for Telegram, e-mail, social identities and guest conversion, and
 * brings their differing answers into one shape. A request usually goes through `resultOf` or
 * `explainedOf`, whose builder receives the answer's data and resolves tokens, subscription and
 * role with the small helpers at the end. Some builders store the tokens before they return; the
 * e-mail link, the address binding and the Telegram status calls leave that to the caller. Calls
 * that enter an account on this device also describe the device in the request.
 */
import { persistMobileSessionTokens, resolveSessionRole } from '@/api/accountRecords';
import { TransportFailure } from '@/api/http';
import { asRecord, firstString, type JsonRecord } from '@/tools/jsonRecord';
import { handleError, type ApiResult } from '@/api/result';
import { api } from '@/api/transport';
import { getDeviceId, getDeviceName, getDeviceType } from '@/core/identity';
import type { BackendSession, SessionRole, User } from '@/core/records';
import { noteSignInRequest } from '@/core/signInRequest';
import { normalizeSubscription } from '@/core/subscriptionRecord';

import { explainedOf, resultOf } from './envelope';

/** A sign-in answer: every field as sent, with the session's own fields laid over them. */
export type SignInAnswer = Omit<BackendSession, 'accessToken'> & { accessToken?: string } & JsonRecord;

interface TelegramLoginStatus {
  /** "linked" and "expired" end the wait; anything else is still pending. */
  status?: string;
  /**
   * Handed on as sent; polling the status stores neither token.
   */
  accessToken?: string;
  refreshToken?: string;
  user?: User;
  subscription?: unknown;
  /**
   * Worked out from the answer's role and account session, so it can differ from the role that was
   * sent.
   */
  role: SessionRole;
}

/**
 * The answer reaches the caller unchanged. Besides pending and linked states it can say
 * "conflict", when the Telegram user belongs to another account.
 */
interface TelegramLinkStatus {
  status?: string;
  accessToken?: string;
  refreshToken?: string;
}

const SIGN_IN_MS = 25_000;
const SEND_CODE_MS = 30_000;

/**
 * Returns a fixed set of fields, where the other sign-in calls spread the whole answer. An answer
 * without an access token is a failure here, and the thrown text becomes the error of the result.
 */
export function authenticateWithToken(token: string): Promise<ApiResult<BackendSession>> {
  return resultOf(
    async () => api.post('/auth/telegram/', { token, ...(await signInFields()) }, { timeout: SIGN_IN_MS }),
    async (answer) => {
      // Awaited inside the builder, so the tokens are in storage by the time the caller sees
      // success and sends its next request.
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
      // The returned token is ignored on purpose of the result: a conversion may succeed without a
      // new token, and then the one in storage stays valid for the converted account.
      await persistMobileSessionTokens(answer);
      return { ...answer, ...refreshTokenOf(answer), role: roleOf(answer) };
    },
  );
}

export function getTelegramLinkToken(): Promise<ApiResult<{ link_token: string }>> {
  // Noted before the request goes out. `createTelegramLink` and `authEmailStart` do the same,
  // while the status polls do not.
  noteSignInRequest();
  return resultOf(
    api.post('/app-user/telegram-link-token/'),
    undefined,
    'Не удалось получить токен привязки',
  );
}

/**
 * Asked repeatedly with the same link token until the status ends the wait. Unlike `roleOf`, it
 * looks for the role text in `role` alone.
 */
export function getTelegramLoginStatus(linkToken: string): Promise<ApiResult<TelegramLoginStatus>> {
  return resultOf(
    async () => {
      // The poll can do without a device id. A failed lookup becomes null, and spreading null adds
      // no `device_id` key to the body.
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
  noteSignInRequest();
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
  noteSignInRequest();
  return explainedOf(
    () => api.post('/auth/email/start/', { email }, { timeout: SEND_CODE_MS }),
    (data) => data,
    { formatText: 'Ошибка отправки', dataOptional: true },
  );
}

/**
 * The spread of the answer comes first so that the resolved fields override the raw ones. For the
 * access token the stored one wins, then `accessToken`, then `access_token`. A subscription that
 * cannot be normalised is handed on as it came.
 */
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
  // The access token is read under both spellings but not persisted, so until the caller stores
  // it, requests still go out under the previous session.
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

/**
 * Resolves and stores the tokens as `authEmailVerify` does, but leaves the subscription exactly as
 * sent.
 */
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
  // A builder that returns undefined rejects the answer. Without a textual `challenge_id` there
  // would be nothing to verify the code against, so such an answer counts as a failure.
  const answer = await resultOf(
    api.post('/auth/email-bind/start/', { email }, { timeout: SEND_CODE_MS }),
    (data) => (typeof data.challenge_id === 'string' ? data : undefined),
  );
  // Whatever went wrong, the caller gets the same bare code; message and HTTP status are dropped.
  return answer.success ? answer : { success: false, errorCode: 'EMAIL_BIND_START_FAILED' };
}

/** Either another account's session, which the address belongs to, or the confirmation that it was added. */
type EmailBinding = SignInAnswer | { switched_account: false; emailVerified: true; email: string };

/**
 * Handles its answer by hand because there are two kinds of success and one refusal that needs its
 * own code. It stores no tokens, even when the answer carries a session.
 */
export async function emailBindVerify(challengeId: string, code: string): Promise<ApiResult<EmailBinding>> {
  try {
    // Inside the try, so that a failed device lookup ends as a failed result and not as a rejected
    // promise.
    const deviceId = await getDeviceId();
    const { data: body } = await api.post(
      '/auth/email-bind/verify/',
      { challenge_id: challengeId, code },
      { timeout: SIGN_IN_MS, headers: { 'X-Device-Id': deviceId } },
    );
    // A refusal inside the body leaves null here, passes both checks below and ends at the last
    // return.
    const data = body?.success ? asRecord(body.data) : null;
    if (data?.user && data.accessToken) {
      const subscription = normalizeSubscription(data.subscription) ?? data.subscription;
      return { success: true, data: { ...data, subscription, role: roleOf(data) } as SignInAnswer };
    }
    // Both flags are compared strictly, so an answer that lacks one of them is not taken for a
    // confirmation.
    if (data?.switched_account === false && data.emailVerified === true) {
      const email = data.email as string;
      return { success: true, data: { switched_account: false, emailVerified: true, email } };
    }
  } catch (failure) {
    // Without a response, as after a lost connection, there is no status to judge by, and the
    // branch for an undecided code applies.
    const answer = failure instanceof TransportFailure ? failure.response : undefined;
    if (answer?.status === 409 && asRecord(answer.data)?.code === 'email_conflict') {
      return { success: false, errorCode: 'email_conflict' };
    }
    // The service hasn't judged the code.
    if (!answer || answer.status >= 500) {
      // The code comes after the spread and so replaces any that `handleError` set, while its
      // other details remain. A 503 ends here; a 400 falls through to the bare failure below.
      return { ...handleError(failure), errorCode: 'EMAIL_BIND_VERIFY_FAILED' };
    }
  }
  return { success: false, errorCode: 'EMAIL_BIND_VERIFY_FAILED' };
}

/**
 * Called inside the request functions, never before them, so a failing lookup turns into a failed
 * result. If either lookup rejects, the whole sign-in does, unlike the Telegram poll.
 */
async function signInFields() {
  const [deviceId, deviceName] = await Promise.all([getDeviceId(), getDeviceName()]);
  return {
    account_session_only: true,
    device_id: deviceId,
    device_type: getDeviceType(),
    device_name: deviceName,
  };
}

/**
 * The role text may come under any of three names. The account session is passed along because it
 * can overrule the text: `role: 'guest'` with a session that can manage the account gives "owner".
 */
function roleOf(answer: JsonRecord): SessionRole {
  const role = firstString(answer, ['role', 'user_role', 'device_role']);
  return resolveSessionRole(role, answer.accountSession);
}

/**
 * Gives an empty object when there is no token, so that spreading it adds no `refreshToken:
 * undefined` over what the answer already held.
 */
function refreshTokenOf(answer: JsonRecord): { refreshToken?: string } {
  const refreshToken = answer.refreshToken ?? answer.refresh_token;
  return refreshToken ? { refreshToken: String(refreshToken) } : {};
}
