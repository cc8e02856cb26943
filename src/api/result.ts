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

export type JsonRecord = Record<string, unknown>;

export function asRecord(value: unknown): JsonRecord | null {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JsonRecord) : null;
}

export function stringFrom(value: unknown): string | undefined {
  if (typeof value === 'string') return value.trim() || undefined;
  if (typeof value === 'number' || typeof value === 'boolean') return String(value);
  return undefined;
}

export function firstString(
  record: JsonRecord | null | undefined,
  keys: readonly string[],
): string | undefined {
  for (const key of keys) {
    const text = stringFrom(record?.[key]);
    if (text !== undefined) return text;
  }
  return undefined;
}

/** The first value that is neither null nor missing; 0, false and "" count. */
export function firstPresent(record: JsonRecord | null | undefined, keys: readonly string[]): unknown {
  for (const key of keys) {
    const value = record?.[key];
    if (value !== null && value !== undefined) return value;
  }
  return undefined;
}
