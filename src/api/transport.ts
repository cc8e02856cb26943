import { API_BASE_URL, API_FALLBACK_URL } from '@/core/config';
import { getDeviceId } from '@/core/identity';
import { storage } from '@/core/storage';
import { inTime, pause } from '@/platform/appState/inTime';

import {
  exchange,
  TransportFailure,
  type ApiResponse,
  type BackendRequest,
  type RequestOptions,
} from './http';
import { isOptionalAuthEndpoint, isPublicEndpoint, isReportingEndpoint } from './publicPaths';
import { asRecord } from '@/tools/jsonRecord';
import { sessionHandlers } from './sessionHandlers';

const API_PATH = '/api/mobile/v1';
const DEFAULT_TIMEOUT_MS = 15_000;
const HEDGE_DELAY_MS = 5_000;
const GET_RETRY_DELAY_MS = 600;

interface RefreshedTokens {
  accessToken: string;
  refreshToken?: string;
}

/**
 * The one way to the backend. Paths are relative to "/api/mobile/v1" and begin with "/"; build them with
 * `apiPath` when they hold a value. Each call resolves to `{status, data}` of a 2xx answer and fails with a
 * `TransportFailure` otherwise; `resultOf` turns either into an `ApiResult`:
 *
 *     resultOf(api.get('/devices/', { params: { device_id }, timeout: 8000 }), normalizeDevices)
 *
 * Token, installation id, token refresh, retries and the fallback origin are seen to here.
 */
export class Transport {
  /** The origin that took over when the other one gave no answer; null before that has happened. */
  stickyBaseURL: string | null = null;
  /** The present access token, and those before it that it was renewed from. */
  private tokenLine = new Set<string>();
  /**
   * The last renewal, which outlives its session: the service gives no other tokens for the old ones. If the sign-in
   * that came in between fails, they are still put in place.
   */
  private renewal: { from: string; tokens: Promise<RefreshedTokens> } | null = null;

  /** The token of an account that is about to enter, and the session epoch that ends when it does. */
  private nextAccount: { token: string; epoch: number } | null = null;

  constructor(readonly origins = { primary: API_BASE_URL, fallback: API_FALLBACK_URL }) {}

  get(path: string, options?: RequestOptions): Promise<ApiResponse> {
    return this.send({ ...options, method: 'GET', path });
  }

  post(path: string, body?: unknown, options?: RequestOptions): Promise<ApiResponse> {
    return this.send({ ...options, method: 'POST', path, body });
  }

  patch(path: string, body?: unknown, options?: RequestOptions): Promise<ApiResponse> {
    return this.send({ ...options, method: 'PATCH', path, body });
  }

  delete(path: string, options?: RequestOptions): Promise<ApiResponse> {
    return this.send({ ...options, method: 'DELETE', path });
  }

  request(request: BackendRequest): Promise<ApiResponse> {
    return this.send(request);
  }

  /** The base in use, for those who send requests of their own. */
  getApiBaseUrl(): string {
    return this.currentBase().replace(/\/+$/, '');
  }

  /** A read that can't wait: asks the other origin too when the one in use is slow, and takes the first answer. */
  hedgedGet(path: string, options: RequestOptions = {}, hedgeDelayMs = HEDGE_DELAY_MS): Promise<ApiResponse> {
    const request = this.pinned({ ...options, method: 'GET', path });
    const other = this.otherBase(request.baseURL);

    return new Promise((resolve, reject) => {
      let settled = false;
      let failed = 0;
      const settle = (finish: () => void) => {
        if (settled) return;
        settled = true;
        clearTimeout(timer);
        timer = undefined;
        finish();
      };
      const onFailure = (failure: unknown) => {
        failed += 1;
        // The other request would be cancelled for the same reason.
        if (failed === 2 || isCancellation(failure)) settle(() => reject(failure));
      };
      const askOther = () => {
        if (timer === undefined) return;
        clearTimeout(timer);
        timer = undefined;
        this.send({ ...request, baseURL: other }).then((answer) => {
          settle(() => {
            this.stickyBaseURL = other;
            resolve(answer);
          });
        }, onFailure);
      };
      let timer: ReturnType<typeof setTimeout> | undefined = setTimeout(askOther, hedgeDelayMs);
      this.send(request).then(
        (answer) => settle(() => resolve(answer)),
        (failure) => {
          onFailure(failure);
          // The timer stands still while another application is in front.
          if (!settled) inTime(hedgeDelayMs, askOther);
        },
      );
    });
  }

  /** A POST that must get through: repeated on the other origin when the one in use gave no answer. */
  async failoverPost(path: string, body?: unknown, options: RequestOptions = {}): Promise<ApiResponse> {
    const request = this.pinned({ ...options, method: 'POST', path, body });
    try {
      return await this.send(request);
    } catch (failure) {
      const unanswered = failure instanceof TransportFailure && !failure.response && !failure.cancelled;
      if (!unanswered) throw failure;
      const other = this.otherBase(request.baseURL);
      return this.stayingAt(other, this.send({ ...request, baseURL: other }));
    }
  }

  /** Renews the tokens; all who ask for the same access token share one renewal. */
  async refreshTokenOnce(refreshToken: string, accessToken: string): Promise<RefreshedTokens> {
    const epoch = storage.getSessionEpoch();
    if (this.renewal?.from !== accessToken) this.renewal = this.startRenewal(refreshToken, accessToken);
    const tokens = await this.renewal.tokens;
    // `replaceTokens` compares with the token in memory, which is missing after a sign-in that the keychain refused.
    await storage.getAuthToken();
    requireEpoch(epoch);
    // Another token may be in force by now: of a sign-in under way, or of a guest after a sign-out by the service.
    if (!storage.replaceTokens(accessToken, tokens.accessToken, tokens.refreshToken)) {
      throw new Error('Session changed');
    }
    if (!this.tokenLine.has(accessToken)) this.tokenLine = new Set([accessToken]);
    this.tokenLine.add(tokens.accessToken);
    return tokens;
  }

  async refreshAuthToken(refreshToken: string): Promise<ApiResponse> {
    const body = { refreshToken, device_id: await getDeviceId() };
    return this.send({ method: 'POST', path: '/auth/refresh', body, _outlivesSession: true });
  }

  /** Whether one access token was renewed from the other. */
  isSameSignIn(one: string, other: string): boolean {
    return one === other || (this.tokenLine.has(one) && this.tokenLine.has(other));
  }

  /** Sends nothing under this token until the session has changed: it would be the former account's. */
  holdBack(token: string): void {
    this.nextAccount = { token, epoch: storage.getSessionEpoch() };
  }

  private startRenewal(refreshToken: string, accessToken: string) {
    const tokens = this.refreshAuthToken(refreshToken).then(({ data }) => tokensIn(data));
    const renewal = { from: accessToken, tokens };
    tokens.catch(() => {
      if (this.renewal === renewal) this.renewal = null;
    });
    return renewal;
  }

  /** Sends, then lets each rule in turn answer the failure that the one before it passed on. */
  private send(request: BackendRequest): Promise<ApiResponse> {
    return this.sendOnce(request)
      .catch((failure) => this.renewSession(failure))
      .catch((failure) => this.retryGet(failure))
      .catch((failure) => this.useOtherOrigin(failure));
  }

  private resend(request: BackendRequest, changes: Partial<BackendRequest>): Promise<ApiResponse> {
    return this.send({ ...request, _requiredSessionEpoch: request._sessionEpoch, ...changes });
  }

  private async sendOnce(request: BackendRequest): Promise<ApiResponse> {
    const prepared = await this.prepare(request);
    const answer = await exchange(prepared);
    requireEpoch(prepared._sessionEpoch);
    return answer;
  }

  private async prepare(request: BackendRequest): Promise<BackendRequest> {
    const epoch = request._outlivesSession ? undefined : storage.getSessionEpoch();
    requireEpoch(request._requiredSessionEpoch);
    const path = withEndSlash(request.path);
    const anonymous = isPublicEndpoint(path) && !isOptionalAuthEndpoint(path);
    const [token, deviceId] = await Promise.all([
      anonymous ? null : (request.accessToken ?? storage.getAuthToken()),
      getDeviceId().catch(() => null), // a request without the id is better than none
    ]);
    // What one account sends must not go out under the next one's token.
    requireEpoch(epoch);
    const isHeldBack = token === this.nextAccount?.token && epoch === this.nextAccount?.epoch;
    if (token && isHeldBack && !request.accessToken) throw sessionChanged();

    const headers = { ...request.headers };
    if (token) setHeader(headers, 'Authorization', `Bearer ${token}`);
    if (deviceId && !headerName(headers, 'X-Device-Id')) headers['X-Device-Id'] = deviceId;
    const sticky = request._explicitBaseURL ? null : this.stickyBaseURL;
    return {
      ...request,
      path,
      headers,
      baseURL: sticky ?? request.baseURL ?? this.primaryBase(),
      timeout: request.timeout ?? DEFAULT_TIMEOUT_MS,
      _sessionEpoch: epoch,
      _authToken: token || null,
    };
  }

  private async renewSession(failure: unknown): Promise<ApiResponse> {
    const request = requestOf(failure);
    if (!request) throw failure;
    const epoch = request._sessionEpoch;
    requireEpoch(epoch);
    if (statusOf(failure) !== 401 || request._retry || !request._authToken) throw failure;
    if (request.accessToken) throw failure;
    if (isPublicEndpoint(request.path) || isReportingEndpoint(request.path)) throw failure;

    // The refresh token is read first: if another request renews the tokens meanwhile, the access token
    // read after it is already the new one, and the spent refresh token isn't used.
    const refreshToken = await storage.getRefreshToken().catch(() => undefined);
    const storedToken = await storage.getAuthToken().catch(() => undefined);
    requireEpoch(epoch);
    if (storedToken === undefined) throw failure; // unreadable isn't absent
    if (storedToken !== request._authToken) {
      // Another token is the next account's, unless it was renewed from this request's own.
      if (!storedToken || !this.isSameSignIn(storedToken, request._authToken)) throw failure;
      return this.resend(request, { _retry: true });
    }
    if (refreshToken === undefined) throw failure;
    if (!refreshToken) {
      if (!isServiceRefusal(failure)) throw failure;
      await storage.clearAuth();
      requireEpoch(epoch);
      callUnobserved(sessionHandlers.authErrorHandler);
      throw failure;
    }
    try {
      await this.refreshTokenOnce(refreshToken, storedToken);
    } catch (refreshFailure) {
      if (isRefusal(refreshFailure) && storage.getSessionEpoch() === epoch) {
        await sessionHandlers.authRefreshFailedHandler?.();
      }
      throw failure;
    }
    return this.resend(request, { _retry: true });
  }

  private async retryGet(failure: unknown): Promise<ApiResponse> {
    const request = requestOf(failure);
    if (!request || request._retryOnce || request.method !== 'GET' || isCancellation(failure)) throw failure;
    if (isTimeoutOrUnreachable(failure)) {
      // The other origin is tried first.
      if (!request._fallbackTried) throw failure;
    } else if (!isServerFault(statusOf(failure))) {
      throw failure;
    }
    await pause(GET_RETRY_DELAY_MS);
    return this.resend(request, { _retryOnce: true });
  }

  private async useOtherOrigin(failure: unknown): Promise<ApiResponse> {
    const request = requestOf(failure);
    if (!request || request._fallbackTried) throw failure;
    if (!isTimeoutOrUnreachable(failure) || isCancellation(failure)) throw failure;
    const other = this.otherBase(request.baseURL);
    const changes = { _fallbackTried: true, _explicitBaseURL: true, baseURL: other };
    return this.stayingAt(other, this.resend(request, changes));
  }

  /** Keeps to an origin from which the service answered, be it with a refusal. */
  private async stayingAt(base: string, answer: Promise<ApiResponse>): Promise<ApiResponse> {
    try {
      await answer;
      this.stickyBaseURL = base;
    } catch (failure) {
      if (isServiceRefusal(failure)) this.stickyBaseURL = base;
    }
    return answer;
  }

  /** Keeps the request on the base it starts with, and all its sends in the session it starts in. */
  private pinned(request: BackendRequest): BackendRequest {
    return {
      ...request,
      baseURL: this.currentBase(),
      _requiredSessionEpoch: request._requiredSessionEpoch ?? storage.getSessionEpoch(),
      _explicitBaseURL: true,
      _fallbackTried: true,
    };
  }

  private currentBase(): string {
    return this.stickyBaseURL ?? this.primaryBase();
  }

  private primaryBase(): string {
    return this.origins.primary + API_PATH;
  }

  private otherBase(base: string | undefined): string {
    const fallback = this.origins.fallback + API_PATH;
    return base === fallback ? this.primaryBase() : fallback;
  }
}

/** The client that the whole application shares. */
export const api = new Transport();

/** True also for cancellations and for failures that never reached the network. */
export function isTimeoutOrUnreachable(failure: unknown): boolean {
  if (!(failure instanceof TransportFailure)) return true;
  return failure.code === 'ECONNABORTED' || failure.message.includes('timeout') || !failure.response;
}

function tokensIn(body: unknown): RefreshedTokens {
  const payload = asRecord(asRecord(body)?.data ?? body);
  const accessToken = payload?.accessToken || payload?.access_token;
  const refreshToken = payload?.refreshToken || payload?.refresh_token;
  if (!accessToken) throw new Error('Refresh response missing access token');
  return {
    accessToken: String(accessToken),
    refreshToken: refreshToken ? String(refreshToken) : undefined,
  };
}

function withEndSlash(path: string): string {
  if (!path.startsWith('/')) return path;
  const queryStart = path.indexOf('?');
  const end = queryStart < 0 ? path.length : queryStart;
  return path[end - 1] === '/' ? path : `${path.slice(0, end)}/${path.slice(end)}`;
}

function requireEpoch(epoch: number | undefined): void {
  if (epoch !== undefined && epoch !== storage.getSessionEpoch()) throw sessionChanged();
}

function sessionChanged(): TransportFailure {
  return new TransportFailure('Session changed', { cancelled: true });
}

function requestOf(failure: unknown): BackendRequest | undefined {
  return failure instanceof TransportFailure ? failure.request : undefined;
}

function statusOf(failure: unknown): number | undefined {
  return failure instanceof TransportFailure ? failure.response?.status : undefined;
}

function isCancellation(failure: unknown): boolean {
  return failure instanceof TransportFailure && failure.cancelled;
}

function isServerFault(status: number | undefined): boolean {
  return status !== undefined && status >= 500 && status <= 599;
}

/** A passing fault of the server is no refusal: a guest who is signed out has nothing to sign in with. */
function isRefusal(failure: unknown): boolean {
  const status = statusOf(failure) ?? 0;
  return status >= 400 && status < 500 && status !== 408 && status !== 429 && isServiceRefusal(failure);
}

/** Whatever stands between the device and the service refuses too, but not in the service's own form. */
function isServiceRefusal(failure: unknown): boolean {
  return failure instanceof TransportFailure && asRecord(failure.response?.data)?.success === false;
}

function headerName(headers: object, name: string): string | undefined {
  return Object.keys(headers).find((key) => key.toLowerCase() === name.toLowerCase());
}

function setHeader(headers: Record<string, unknown>, name: string, value: string): void {
  const present = headerName(headers, name);
  if (present) delete headers[present];
  headers[name] = value;
}

function callUnobserved(handler: (() => unknown) | null): void {
  try {
    Promise.resolve(handler?.()).catch(() => undefined);
  } catch {
    // The request that met the 401 isn't concerned with what the session makes of it.
  }
}
