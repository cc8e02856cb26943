import type { ApiResponse } from '@/api/http';
import { handleError, type ApiResult } from '@/api/result';
import { asRecord } from '@/tools/jsonRecord';

/**
 * How most endpoint methods end. `build` makes the method's record of the envelope's data (it may store things
 * on the way); undefined means that the data isn't usable. `request` may also be a function, when work that can
 * fail comes before the request.
 */
export async function resultOf<T = any>(
  request: Promise<ApiResponse> | (() => Promise<ApiResponse>),
  build: (data: any) => T | undefined | Promise<T | undefined> = (data) => data,
  formatText = 'Неверный формат ответа',
): Promise<ApiResult<T>> {
  try {
    const { data: body } = await (typeof request === 'function' ? request() : request);
    const envelope = asRecord(body);
    const data = envelope?.success === true && envelope.data ? await build(envelope.data) : undefined;
    return data === undefined ? handleError(new Error(formatText)) : { success: true, data };
  } catch (failure) {
    return handleError(failure);
  }
}

/**
 * For answers that may come without `data`: the envelope's `success` alone decides. `build` sees the data as
 * sent, also when there is none; undefined means that it isn't usable.
 */
export async function acceptedOf<T = any>(
  request: Promise<ApiResponse>,
  formatText: string,
  build?: (data: any) => T | undefined,
): Promise<ApiResult<T>> {
  try {
    const envelope = asRecord((await request).data);
    if (!envelope?.success) return handleError(new Error(formatText));
    const data = build ? build(envelope.data) : (envelope.data as T);
    if (build && data === undefined) return handleError(new Error(formatText));
    return { success: true, data: data as T };
  } catch (failure) {
    return handleError(failure);
  }
}

/** For answers whose own `error` text is shown when they refuse with a 2xx status. */
export async function explainedOf<T>(
  request: () => Promise<ApiResponse>,
  build: (data: any) => T | Promise<T>,
  { formatText, dataOptional = false }: { formatText: string; dataOptional?: boolean },
): Promise<ApiResult<T>> {
  try {
    const envelope = asRecord((await request()).data);
    if (envelope?.success && (envelope.data || dataOptional)) {
      return { success: true, data: await build(envelope.data ?? {}) };
    }
    const own = typeof envelope?.error === 'string' ? envelope.error : '';
    return handleError(new Error(own || formatText));
  } catch (failure) {
    return handleError(failure);
  }
}
