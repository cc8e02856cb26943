import { asRecord } from '@/tools/jsonRecord';
import { AccessOperationError, isOperationKey } from './operationRules';

export interface OperationRequest {
  method: 'get' | 'post';
  path: string;
  body?: unknown;
  /** Sent as "Idempotency-Key". */
  key?: string;
}

const POSTS = [
  '/access-operations/replace/',
  '/access-operations/cancel/',
  '/access-operations/lookup/',
  '/account/identities/unlink/',
  '/account/identities/operations/lookup/',
  '/account-actions/reauth/start/',
  '/account-actions/reauth/verify/',
];
const GETS = /^\/(?:access-operations\/[0-9a-f]{8}-(?:[0-9a-f]{4}-){3}[0-9a-f]{12}|account\/identities)\/$/;

/** Codes that say what became of an operation. Any other answer leaves that open. */
const DEFINITE_CODES = [
  'safe_replacement_unavailable',
  'reauth_required',
  'verified_email_required',
  'invalid_action',
  'invalid_code',
  'access_revision_conflict',
  'access_not_found',
  'cancellation_unavailable',
  'operation_busy',
  'idempotency_conflict',
  'operation_not_found',
  'rate_limited',
  'temporarily_unavailable',
  'challenge_already_verified',
  'last_verified_identity',
  'account_revision_conflict',
  'identity_not_found',
];

/** What the backend client sends for a protected operation; nothing outside the list leaves the device. */
export function operationRequestConfig({ method, path, body, key }: OperationRequest) {
  const timeout = 25_000;
  if (method === 'get' && GETS.test(path)) return { method: 'GET' as const, path, timeout };
  if (method !== 'post' || !POSTS.includes(path)) throw new AccessOperationError('invalid_operation_request');
  const request = { method: 'POST' as const, path, body: body ?? {}, timeout };
  if (path.startsWith('/account-actions/')) return request;
  if (!isOperationKey(key)) throw new AccessOperationError('operation_key_unavailable');
  return { ...request, headers: { 'Idempotency-Key': key } };
}

export function operationTransportError(failure: unknown): AccessOperationError {
  const code = asRecord(asRecord(asRecord(failure)?.response)?.data)?.errorCode;
  const definite = typeof code === 'string' && DEFINITE_CODES.includes(code);
  return new AccessOperationError(definite ? code : 'operation_outcome_unknown');
}
