import { asRecord, firstPresent } from '@/tools/jsonRecord';

import { TransportFailure } from './http';

/** The body of every backend answer. */
export interface ApiEnvelope<T = unknown> {
  success?: boolean;
  data?: T;
  error?: string;
  error_code?: string;
  errorCode?: string;
  code?: string;
  message?: string;
}

export interface ApiSuccess<T> {
  success: true;
  data: T;
  error?: undefined;
  errorCode?: undefined;
  errorData?: undefined;
  httpStatus?: undefined;
  unanswered?: undefined;
}

export interface ApiFailure {
  success: false;
  data?: undefined;
  /** For the user; a few results carry only a code. */
  error?: string;
  errorCode?: string;
  errorData?: unknown;
  httpStatus?: number;
  /** The request went out and no answer came: the service may have acted on it all the same. */
  unanswered?: boolean;
}

/** What every endpoint method returns: failures are values here, never exceptions. */
export type ApiResult<T = unknown> = ApiSuccess<T> | ApiFailure;

export function handleError(failure: unknown): ApiFailure {
  if (!(failure instanceof TransportFailure)) {
    const message = failure instanceof Error ? failure.message : '';
    return { success: false, error: message || 'Неизвестная ошибка' };
  }
  const { response, request, message } = failure;
  const body = asRecord(response?.data);
  const result: ApiFailure = { success: false };
  if (response) result.httpStatus = response.status;
  else if (request) result.unanswered = true;

  if (body?.success === false) {
    result.error = nonEmptyText(body.error) ?? 'Произошла ошибка';
    result.errorData = body.data;
    return withCode(result, firstPresent(body, ['error_code', 'errorCode', 'code']));
  }
  result.error =
    nonEmptyText(body?.message) ??
    nonEmptyText(body?.error) ??
    nonEmptyText(message && request ? `${message} (${request.path})` : message) ??
    'Произошла ошибка';
  return withCode(result, firstPresent(body, ['errorCode', 'error_code', 'code']));
}

/** The service has said no. Out of order, or asked too often, it may say something else a moment later. */
export function isRefused({ httpStatus }: Pick<ApiFailure, 'httpStatus'>): boolean {
  return Boolean(httpStatus && httpStatus < 500 && httpStatus !== 429);
}

/** Whether the same request would be refused again. After other refusals, a sign-in or some patience may help. */
export function isRefusedForGood({ httpStatus = 0 }: ApiFailure): boolean {
  return httpStatus >= 400 && httpStatus < 500 && ![401, 403, 408, 429].includes(httpStatus);
}

function withCode(result: ApiFailure, code: unknown): ApiFailure {
  if (typeof code === 'string') result.errorCode = code;
  return result;
}

function nonEmptyText(value: unknown): string | undefined {
  return typeof value === 'string' && value ? value : undefined;
}
