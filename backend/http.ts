import type { FastifyReply, FastifyRequest } from 'fastify';
import type { Fault } from './remoteControl';
import type { Account, BackendState, Session } from './state';

export type Json = Record<string, unknown>;

/** What one family of endpoints gets: the shared state and the address the client reached. */
export interface Backend {
  state: BackendState;
  origin: 'primary' | 'fallback';
}

declare module 'fastify' {
  interface FastifyRequest {
    fault?: Fault;
  }
}

export const ok = (data: unknown = null) => ({ success: true, data });

/** A refusal that the client may read: thrown by a handler, answered as an envelope. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    /** `data` of the envelope, the name of the code's field where it isn't "error_code", and fields beside it. */
    readonly extra: { data?: unknown; codeField?: 'errorCode' | 'code'; beside?: Json } = {},
  ) {
    super(message);
  }

  envelope(): Json {
    return {
      success: false,
      data: this.extra.data ?? null,
      error: this.message,
      [this.extra.codeField ?? 'error_code']: this.code,
      ...this.extra.beside,
    };
  }
}

export function bodyOf(request: FastifyRequest): Json {
  const body = request.body;
  return typeof body === 'object' && body !== null && !Array.isArray(body) ? (body as Json) : {};
}

export function queryOf(request: FastifyRequest): Record<string, string> {
  return request.query as Record<string, string>;
}

export function param(request: FastifyRequest, name: string): string {
  return (request.params as Record<string, string>)[name] ?? '';
}

/** The text under a key, trimmed; "" when it is missing or no text. */
export function text(record: Json, key: string): string {
  const value = record[key];
  return typeof value === 'string' ? value.trim() : '';
}

export function requiredText(record: Json, key: string): string {
  const value = text(record, key);
  if (!value) throw new Refusal(400, 'invalid_request', `Не указано поле ${key}`);
  return value;
}

export function installationIdOf(request: FastifyRequest): string {
  const header = request.headers['x-device-id'];
  return text(bodyOf(request), 'device_id') || (typeof header === 'string' ? header : '');
}

export interface Caller {
  session: Session;
  account: Account;
}

export function optionalCaller(state: BackendState, request: FastifyRequest): Caller | null {
  const token = /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1];
  const grant = token && state.accessTokens.get(token);
  if (!grant || grant.expiresAt <= Date.now()) return null;
  const session = state.sessions.get(grant.sessionId);
  const account = session && state.accounts.get(session.accountId);
  return session && account ? { session, account } : null;
}

export function callerOf(state: BackendState, request: FastifyRequest): Caller {
  const caller = optionalCaller(state, request);
  if (!caller) throw new Refusal(401, 'token_invalid', 'Сессия истекла. Войдите снова.');
  return caller;
}

export function ownerOf(state: BackendState, request: FastifyRequest): Caller {
  const caller = callerOf(state, request);
  if (caller.session.role !== 'owner') throw new Refusal(403, 'owner_required', 'Доступно только владельцу');
  return caller;
}

/**
 * Does the work once for each "Idempotency-Key" of an account: a repeated request gets the first answer again,
 * the same key with another body is refused.
 */
export function once(
  state: BackendState,
  request: FastifyRequest,
  caller: Caller,
  work: () => unknown,
): unknown {
  const key = request.headers['idempotency-key'];
  if (typeof key !== 'string' || !key) return work();
  const name = `${caller.account.id} ${key}`;
  const fingerprint = `${request.method} ${request.url} ${JSON.stringify(request.body ?? null)}`;
  const earlier = state.answered.get(name);
  if (earlier) {
    if (earlier.fingerprint !== fingerprint) {
      throw new Refusal(409, 'idempotency_conflict', 'Этот ключ уже использован для другого запроса');
    }
    return earlier.body;
  }
  const body = work();
  state.answered.set(name, { fingerprint, status: 200, body });
  return body;
}

export function answerRefusal(reply: FastifyReply, refusal: Refusal) {
  return reply.status(refusal.status).send(refusal.envelope());
}
