import axios, { isAxiosError, isCancel, type AxiosError } from 'axios';

import { asRecord } from '@/tools/jsonRecord';

type HttpMethod = 'GET' | 'POST' | 'PATCH' | 'PUT' | 'DELETE';

/** What a caller may say about a request besides its path and body. */
export interface RequestOptions {
  /** Query fields; absent ones are left out. */
  params?: Record<string, string | number | boolean | null | undefined>;
  /** Absent ones are left out. */
  headers?: Record<string, string | null | undefined>;
  /** Milliseconds; 15000 unless stated. */
  timeout?: number;
  signal?: AbortSignal;
  /** Called with every piece of the body that got through. */
  onUploadProgress?: () => void;
  baseURL?: string;
  /** Sent in place of the stored token, and never renewed: for an account that is about to enter. */
  accessToken?: string;
  /** The request, its resends and its answer count only while the session epoch has this value. */
  _requiredSessionEpoch?: number;
}

/** A request on its way, with what the client's rules note down about it. Resends carry all of it along. */
export interface BackendRequest extends RequestOptions {
  method: HttpMethod;
  /** Relative to the API base, beginning with "/". */
  path: string;
  body?: unknown;
  /** The answer counts even if the session has changed since the request. */
  _outlivesSession?: boolean;
  _sessionEpoch?: number;
  _authToken?: string | null;
  _explicitBaseURL?: boolean;
  _fallbackTried?: boolean;
  _retry?: boolean;
  _retryOnce?: boolean;
}

export interface ApiResponse<T = any> {
  status: number;
  data: T;
}

/** Any outcome of a request other than an answer with a status from 200 to 299. */
export class TransportFailure extends Error {
  /** "ECONNABORTED" marks a time-out. */
  readonly code?: string;
  /** Present only when an HTTP answer arrived. */
  readonly response?: ApiResponse;
  /** Absent when the client itself held the request back or dropped its answer. */
  readonly request?: BackendRequest;
  readonly cancelled: boolean;

  constructor(
    message: string,
    details: { code?: string; response?: ApiResponse; request?: BackendRequest; cancelled?: boolean } = {},
  ) {
    super(message);
    this.name = 'TransportFailure';
    this.code = details.code;
    this.response = details.response;
    this.request = details.request;
    this.cancelled = details.cancelled ?? false;
  }
}

/** One exchange with the server, without any retry. */
export async function exchange(request: BackendRequest): Promise<ApiResponse> {
  try {
    const { status, data } = await axios.request({
      baseURL: request.baseURL,
      url: request.path,
      method: request.method,
      params: request.params,
      data: request.body,
      headers: { ...request.headers, 'Content-Type': contentTypeOf(request.body) },
      timeout: request.timeout,
      signal: request.signal,
      onUploadProgress: request.onUploadProgress,
    });
    if (!isAnswer(status, data, request)) throw unanswered(request);
    return { status, data };
  } catch (error) {
    throw isAxiosError(error) || isCancel(error) ? failureOf(error as AxiosError, request) : error;
  }
}

/** False sends no such header; undefined leaves it to the platform, which adds a form's boundary. */
function contentTypeOf(body: unknown): string | false | undefined {
  if (body === undefined) return false;
  return isForm(body) ? undefined : 'application/json';
}

function isForm(body: unknown): boolean {
  return typeof FormData !== 'undefined' && body instanceof FormData;
}

function failureOf(error: AxiosError, request: BackendRequest): TransportFailure {
  const { response, code } = error;
  if (response && !isAnswer(response.status, response.data, request)) return unanswered(request);
  if (response) {
    return new TransportFailure(`Request failed with status code ${response.status}`, {
      code,
      response: { status: response.status, data: response.data },
      request,
    });
  }
  const cancelled = isCancel(error);
  const cause = cancelled ? 'Request aborted' : error.message;
  const message = UNANSWERED.test(cause) ? cause : `Network Error: ${cause}`;
  return new TransportFailure(message, { code, request, cancelled });
}

/** Too much, or too often: that holds whoever says it. */
const COUNT_IN_ANY_FORM = [413, 429];

/**
 * Whether it is the service that has answered. A network may show a page in its place, to sign in at or to say what is
 * blocked, and what stands in front of one origin may refuse without a record, as the service never does.
 */
function isAnswer(status: number, body: unknown, { _authToken }: BackendRequest): boolean {
  if (status >= 500 || COUNT_IN_ANY_FORM.includes(status) || asRecord(body)) return true;
  if (typeof body === 'string' && /^\s*</.test(body)) return false;
  // A new token may help against a 401, whoever has looked at the old one.
  return status === 401 ? Boolean(_authToken) : status !== 403 && status !== 404;
}

/** Without a response: the service hasn't answered. */
function unanswered(request: BackendRequest): TransportFailure {
  return new TransportFailure('Network Error: something else answered in place of the service', { request });
}

/** After a failure with one of these words, a payment counts as perhaps made, not as refused. */
const UNANSWERED = /network error|timeout|timed out|econn|enotfound|aborted|network request failed/i;
