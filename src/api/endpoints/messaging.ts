/*
 * Sends and reads what concerns messages to the user: push tokens and preferences, surveys, in-app
 * messages and the review prompt. Nearly every function builds a small body or query, hands the
 * request to `acceptedOf` and adds the text to show when the answer is unusable. Failures
 * therefore come back as results and don't reject. Success depends on the envelope's flag alone,
 * so data may be undefined even then, and callers have to check it.
 */
import { TransportFailure } from '@/api/http';
import type { ApiResult } from '@/api/result';
import type { JsonRecord } from '@/tools/jsonRecord';
import { api } from '@/api/transport';
import { apiPath } from '@/tools/path';

import { acceptedOf } from './envelope';

/**
 * A 405 is answered with one more attempt; other failures go straight into the result.
 */
export function saveFCMToken(
  token: string,
  { deviceId, platform }: { deviceId?: string; platform?: string } = {},
): Promise<ApiResult> {
  // Missing or empty values are left out of the body instead of being sent as blanks.
  const body = {
    fcm_token: token,
    ...(deviceId && { device_id: deviceId }),
    ...(platform && { platform }),
  };
  // A function, because the second attempt needs a request of its own.
  const send = () => api.post('/user/fcm-token/', body);
  // The handler hangs on the first attempt only, so a second 405 isn't repeated but ends up in
  // `acceptedOf` like any other failure.
  const sent = send().catch((failure) => {
    const refused = failure instanceof TransportFailure && failure.response?.status === 405;
    return refused ? send() : Promise.reject(failure);
  });
  return acceptedOf(sent, 'Неверный формат ответа');
}

/**
 * The outcome is dropped: the promise resolves also when the token wasn't saved. The platform
 * `fcm` isn't passed on, so such a body has only the token and the device id.
 */
export async function registerPushToken(deviceId: string, token: string, platform: string): Promise<void> {
  await saveFCMToken(token, { deviceId, ...(platform !== 'fcm' && { platform }) });
}

/**
 * Either value may be given alone; without both, an empty body is sent.
 */
export function removeFCMToken({
  deviceId,
  token,
}: { deviceId?: string; token?: string } = {}): Promise<ApiResult> {
  const body = { ...(deviceId && { device_id: deviceId }), ...(token && { fcm_token: token }) };
  return acceptedOf(api.post('/user/fcm-token/remove/', body), 'Не удалось удалить FCM токен');
}

export function getPushPreferences(): Promise<ApiResult<{ enabled?: boolean } | undefined>> {
  return acceptedOf(api.get('/user/push-preferences/'), 'Не удалось получить настройки push');
}

export function setPushPreferences(enabled: boolean): Promise<ApiResult<{ enabled?: boolean } | undefined>> {
  return acceptedOf(api.patch('/user/push-preferences/', { enabled }), 'Не удалось обновить настройки push');
}

export function getNotificationPreferences(): Promise<ApiResult<JsonRecord | undefined>> {
  return acceptedOf(api.get('/user/notification-preferences/'), 'Не удалось получить настройки уведомлений');
}

/**
 * The patch goes out as it is, so its keys must already be those the backend uses.
 */
export function updateNotificationPreferences(patch: object): Promise<ApiResult<JsonRecord | undefined>> {
  return acceptedOf(
    api.patch('/user/notification-preferences/', patch),
    'Не удалось сохранить настройки уведомлений',
  );
}

/** Never fails: a report that gets lost is no harm. */
export async function reportPushOpened({
  logId,
  idempotencyKey,
}: {
  logId?: string;
  idempotencyKey?: string;
}): Promise<void> {
  // Ids that are missing or empty are left out.
  const body = {
    ...(logId && { log_id: logId }),
    ...(idempotencyKey && { idempotency_key: idempotencyKey }),
  };
  // Waits until the request has ended, then resolves either way, so callers need no `catch` of
  // their own.
  await api.post('/user/push-opened/', body).catch(() => undefined);
}

export function getActiveSurvey(
  filter: { event?: string; screen?: string; key?: string } = {},
): Promise<ApiResult<{ survey?: unknown } | undefined>> {
  // `||` rather than `??`, so that an empty string counts as no filter too: `{ event: 'connected',
  // screen: '' }` asks by event alone.
  const params = {
    event: filter.event || undefined,
    screen: filter.screen || undefined,
    key: filter.key || undefined,
  };
  return acceptedOf(api.get('/surveys/active/', { params }), 'Не удалось получить опрос');
}

export function postSurveyEvent(
  surveyKey: string,
  event: 'shown' | 'completed' | 'dismissed',
): Promise<ApiResult> {
  // `apiPath` escapes the key, which keeps a slash inside it from changing the path; the other
  // addresses with keys rely on this as well.
  return acceptedOf(
    api.post(apiPath`/surveys/${surveyKey}/events/`, { event }),
    'Не удалось отметить событие опроса',
  );
}

/**
 * The answer is itself the body, unlike an event, which is wrapped in an object.
 */
export function postSurveyResponse(surveyKey: string, answer: object): Promise<ApiResult> {
  return acceptedOf(
    api.post(apiPath`/surveys/${surveyKey}/responses/`, answer),
    'Не удалось сохранить ответ',
  );
}

export function getInAppMessages(
  locale: string,
  key?: string | null,
): Promise<ApiResult<{ messages?: unknown } | undefined>> {
  // A null or empty key asks without a key. The platform is fixed here and not up to the caller.
  const params = { locale, platform: 'android', key: key || undefined };
  return acceptedOf(api.get('/in-app/messages/', { params }), 'Не удалось получить сообщения');
}

export function postInAppEvent(
  messageKey: string,
  event: 'shown' | 'dismissed' | 'clicked',
): Promise<ApiResult> {
  return acceptedOf(
    api.post(apiPath`/in-app/${messageKey}/events/`, { event }),
    'Не удалось отметить событие сообщения',
  );
}

/**
 * Success means only that the question was answered. The permission is in `allow`, which may be
 * false or missing.
 */
export function getReviewPermission(): Promise<
  ApiResult<{ allow?: boolean; reason?: string; cooldown_until?: string | null } | undefined>
> {
  return acceptedOf(api.get('/review/permission/'), 'Не удалось проверить разрешение на оценку');
}

export function postReviewOutcome(outcome: 'shown' | 'rated' | 'dismissed'): Promise<ApiResult> {
  return acceptedOf(api.post('/review/outcome/', { outcome }), 'Не удалось отметить исход оценки');
}
