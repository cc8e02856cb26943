export { asRecord, firstPresent, firstString, stringFrom, textOf, type JsonRecord } from '@/core/jsonRecord';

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
}

export interface ApiFailure {
  success: false;
  data?: undefined;
  /** For the user; a few results carry only a code. */
  error?: string;
  errorCode?: string;
  errorData?: unknown;
  httpStatus?: number;
}

/** What every endpoint method returns: failures are values here, never exceptions. */
export type ApiResult<T = unknown> = ApiSuccess<T> | ApiFailure;
