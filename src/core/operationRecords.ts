import { asRecord, type JsonRecord } from '@/tools/jsonRecord';
import { fail, isJournalOf, isNumericId, isOperationKey, isRevision, isUuid } from './operationRules';
import type { OperationScope } from './records';

export type AccessAction = 'replace_access' | 'cancel_replacement';

const STATES = ['prepared', 'sending', 'unknown', 'rejected', 'accepted', 'terminal'] as const;
const STATUSES = ['pending', 'succeeded', 'failed', 'compensating', 'needs_review'] as const;

export interface OperationReceipt {
  operation_id: string;
  status: (typeof STATUSES)[number];
  stage: string;
  reason: string | null;
  retry_after_seconds: number | null;
  result: { old_access_id?: string; new_access_id?: string };
}

export interface OperationIntent {
  key: string;
  action: AccessAction;
  payload: JsonRecord;
  state: (typeof STATES)[number];
  hasBeenSent: boolean;
  receipt?: OperationReceipt;
}

export const MOST_INTENTS = 20;
const UNREADABLE = 'operation_journal_unreadable';

/** One broken rule makes the whole journal unreadable: a repaired one could repeat or forget an operation. */
export function readIntents(text: string, scope: OperationScope): OperationIntent[] {
  try {
    const record = asRecord(JSON.parse(text));
    const list = isJournalOf(record, scope) ? record.intents : null;
    if (!Array.isArray(list) || list.length > MOST_INTENTS) fail(UNREADABLE);
    const intents = list.map(readIntent);
    if (new Set(intents.map(({ key }) => key)).size < intents.length) fail(UNREADABLE);
    return intents;
  } catch {
    fail(UNREADABLE);
  }
}

function readIntent(value: unknown): OperationIntent {
  const { key, action, payload, state, hasBeenSent, receipt: stored } = asRecord(value) ?? fail(UNREADABLE);
  const receipt = stored === undefined || stored === null ? undefined : operationReceipt(stored);
  const valid =
    isOperationKey(key) &&
    isOneOf(STATES, state) &&
    typeof hasBeenSent === 'boolean' &&
    (hasBeenSent || state === 'prepared') &&
    (receipt !== undefined || (state !== 'accepted' && state !== 'terminal')) &&
    (state !== 'terminal' || isFinal(receipt!));
  if (!valid) fail(UNREADABLE);
  const intent = {
    key,
    action: action as AccessAction,
    payload: operationPayload(action, payload),
    state,
    hasBeenSent,
  };
  return receipt ? { ...intent, receipt } : intent;
}

export function operationPayload(action: unknown, value: unknown): JsonRecord {
  const payload = asRecord(value) ?? fail('invalid_operation_data');
  if (
    action === 'cancel_replacement' &&
    hasExactly(payload, ['operation_id']) &&
    isUuid(payload.operation_id)
  ) {
    return { operation_id: payload.operation_id.toLowerCase() };
  }
  const fields = ['old_access_id', 'expected_revision', 'new_device'];
  if (action !== 'replace_access' || !hasExactly(payload, fields)) fail('invalid_operation_data');
  const { old_access_id, expected_revision } = payload;
  if (!isNumericId(old_access_id) || !isRevision(expected_revision)) fail('invalid_operation_data');
  return { old_access_id, expected_revision, new_device: newDevice(payload.new_device) };
}

export function operationReceipt(value: unknown): OperationReceipt {
  const receipt = asRecord(value) ?? fail('invalid_operation_data');
  const { operation_id, status, stage, reason, retry_after_seconds } = receipt;
  if (!isUuid(operation_id) || !isOneOf(STATUSES, status) || !isOneOf(STAGES, stage)) {
    fail('invalid_operation_response');
  }
  return {
    operation_id: operation_id.toLowerCase(),
    status,
    stage,
    reason: reason === null || reason === undefined ? null : isOneOf(REASONS, reason) ? reason : SUPPORT,
    retry_after_seconds: Number.isInteger(retry_after_seconds)
      ? Math.min(900, Math.max(1, retry_after_seconds as number))
      : null,
    result: status === 'succeeded' ? replacement(receipt.result, stage) : {},
  };
}

const STAGES = [
  'preparing',
  'prepared',
  'revoking',
  'verifying',
  'completed',
  'cancelling',
  'cancelled',
  'review',
] as const;
const SUPPORT = 'support_review_required';
const REASONS = [
  'quota_transfer_required',
  'legacy_access_requires_review',
  'revocation_confirmation_pending',
  SUPPORT,
  'cancelled',
  'account_changed',
  'access_changed',
  'installation_already_registered',
  'temporarily_unavailable',
] as const;

function newDevice(value: unknown): JsonRecord {
  const fields = ['platform', 'model', 'form_factor', 'display_name'];
  const device = asRecord(value);
  if (!device || !hasExactly(device, fields)) fail('invalid_operation_data');
  const [platform, model, form_factor, display_name] = fields.map((field) => {
    const text = device[field];
    if (typeof text !== 'string' || text.length > 255 || /[\u0000-\u001f]/.test(text)) {
      fail('invalid_operation_data');
    }
    return text.trim();
  });
  const known =
    isOneOf(['ios', 'android', 'windows', 'macos'], platform) &&
    isOneOf(['phone', 'tablet', 'desktop'], form_factor);
  if (!known || !display_name) fail('invalid_operation_data');
  return { platform, model, form_factor, display_name };
}

function replacement(value: unknown, stage: string): OperationReceipt['result'] {
  const { old_access_id, new_access_id } = asRecord(value) ?? fail('invalid_operation_data');
  const valid =
    stage === 'completed' &&
    isNumericId(old_access_id) &&
    isNumericId(new_access_id) &&
    old_access_id !== new_access_id;
  return valid ? { old_access_id, new_access_id } : fail('invalid_operation_response');
}

export function isFinal(receipt: OperationReceipt): boolean {
  return receipt.status === 'succeeded' || receipt.status === 'failed';
}

function hasExactly(record: JsonRecord, fields: readonly string[]): boolean {
  return (
    Object.keys(record).length === fields.length && fields.every((field) => Object.hasOwn(record, field))
  );
}

function isOneOf<T extends string>(list: readonly T[], value: unknown): value is T {
  return list.includes(value as T);
}
