import type { ApiFailure, ApiResult } from '@/api/result';
import { getI18nLanguage } from '@/i18n/i18n';
import type { TextKey } from '@/i18n/textKey';
import type { Translate } from '@/i18n/useTranslation';
import type { EmailErrorKind } from './types';

/** The HTTP status that the backend client's own error text names. */
export function httpStatusFromError(text: unknown): number | null {
  if (typeof text !== 'string') return null;
  const match = /status code (\d{3})\b/i.exec(text);
  return match ? Number(match[1]) : null;
}

/** Why an e-mail sign-in failed, as the screens tell it. */
export function classifyEmailLoginError(result: ApiResult | null | undefined): EmailErrorKind {
  const code = typeof result?.errorCode === 'string' ? result.errorCode.toLowerCase() : '';
  const text = typeof result?.error === 'string' ? result.error : '';
  if (code === 'email_conflict') return 'email_conflict';
  if (code === 'rate_limited' || httpStatusFromError(text) === 429 || /слишком много|too many/i.test(text)) {
    return 'rate_limited';
  }
  if (code === 'email_code_expired' || /истёк|истек|не найден|expired/i.test(text)) return 'code_expired';
  if (code === 'email_code_invalid' || code === 'invalid_code' || /неверный код|invalid code/i.test(text)) {
    return 'code_invalid';
  }
  if (code === 'network' || result?.unanswered) return 'network';
  return 'unknown';
}

const ERROR_KEYS: Record<EmailErrorKind, TextKey> = {
  email_conflict: 'auth.emailConflict',
  code_expired: 'auth.emailCodeExpired',
  rate_limited: 'auth.emailRateLimited',
  network: 'auth.emailNetworkError',
  code_invalid: 'auth.invalidCode',
  unknown: 'auth.emailLoginFailed',
};

export function emailLoginErrorKey(kind: EmailErrorKind): TextKey {
  return ERROR_KEYS[kind];
}

/** Why a request failed: in the service's own words, or in those of the screen. */
export function refusalText(answer: ApiFailure, keyWithoutText: TextKey, t: Translate): string {
  if (answer.unanswered) return t('common.networkError');
  return wordsOfService(answer) ?? t(keyWithoutText);
}

/**
 * What the service says to the user; null when it says nothing that can be shown. What the backend client says of a
 * failed exchange names paths and status codes, which is no text for a user.
 */
export function wordsOfService({ error, httpStatus }: ApiFailure): string | null {
  // Without a status the text is the client's own, for the log. The service writes to users in Russian alone:
  // anything else is a code, or comes from something in between.
  const isForUsers = httpStatus !== undefined && getI18nLanguage() === 'ru' && /[а-яё]/i.test(error ?? '');
  return isForUsers ? error! : null;
}
