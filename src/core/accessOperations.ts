import { randomUUID } from '@/platform/random';
import { asRecord, type JsonRecord } from './jsonRecord';
import {
  AccessOperationError,
  isActionProof,
  isNumericId,
  isOperationKey,
  isRevision,
  isUuid,
} from './operationRules';
import type { OperationRequest } from './operationRequests';
import type { OperationScope } from './records';
import { createSerialChain } from './serialChain';

export { operationRequestConfig, operationTransportError, type OperationRequest } from './operationRequests';
export { AccessOperationError } from './operationRules';

export type AccessAction = 'replace_access' | 'cancel_replacement';
export type OperationStatus = 'pending' | 'succeeded' | 'failed' | 'compensating' | 'needs_review';
export type IntentState = 'prepared' | 'sending' | 'unknown' | 'rejected' | 'accepted' | 'terminal';

export interface OperationReceipt {
  operation_id: string;
  status: OperationStatus;
  stage: string;
  reason: string | null;
  retry_after_seconds: number | null;
  result: { old_access_id?: string; new_access_id?: string };
}

export interface OperationIntent {
  key: string;
  action: AccessAction;
  payload: JsonRecord;
  state: IntentState;
  hasBeenSent: boolean;
  receipt?: OperationReceipt;
}

export interface AccessJournalDependencies {
  scope(): Promise<OperationScope | null | undefined>;
  read(scope: OperationScope): Promise<string | null | undefined>;
  write(scope: OperationScope, text: string): Promise<void>;
  /** The answer's body; fails with an `AccessOperationError`. */
  send(request: OperationRequest): Promise<unknown>;
  enabled(): Promise<boolean>;
  newKey(): string;
}

const MOST_INTENTS = 20;
const UNREADABLE = 'operation_journal_unreadable';

/** Refusals after which the same intent may be sent again with a new proof. */
const REJECTIONS = [
  'safe_replacement_unavailable',
  'reauth_required',
  'invalid_action',
  'invalid_code',
  'verified_email_required',
  'access_revision_conflict',
  'access_not_found',
  'cancellation_unavailable',
  'operation_busy',
];

/**
 * Operations that must neither be lost nor done twice: each is stored before it is sent, keeps its key for
 * life, and is settled only by a receipt. Every method gives copies.
 */
export function createAccessOperationJournal(dependencies: AccessJournalDependencies) {
  const inOrder = createSerialChain();

  /** Runs one operation of the journal on behalf of whoever is signed in when it starts. */
  function operate<T>(work: (journal: OpenJournal) => Promise<T>): Promise<T> {
    return inOrder(async () => {
      const scope = await dependencies.scope();
      if (!scope?.canManage || !scope.ownerId || !scope.installationId) fail('owner_required');
      return copyOf(await work(openJournal(dependencies, scope)));
    });
  }

  async function requireSupport(): Promise<void> {
    if (!(await dependencies.enabled())) fail('safe_replacement_unavailable');
  }

  async function applyAnswer(journal: OpenJournal, intent: OperationIntent, answer: unknown) {
    await journal.guard();
    const envelope = asRecord(answer) ?? fail('invalid_operation_data');
    if (envelope.success !== true) fail('invalid_operation_response');
    const receipt = operationReceipt(envelope.data);
    if (!concerns(receipt, intent)) fail('operation_identity_mismatch');
    intent.receipt = receipt;
    intent.state = isFinal(receipt) ? 'terminal' : 'accepted';
    await journal.save();
    return intent;
  }

  return {
    list: () => operate(async (journal) => journal.load()),

    prepare: (action: AccessAction, payload: unknown) =>
      operate(async (journal) => {
        const wanted = operationPayload(action, payload);
        const intents = await journal.load();
        const open = intents.filter((intent) => intent.action === action && intent.state !== 'terminal');
        const same = open.find((intent) => JSON.stringify(intent.payload) === JSON.stringify(wanted));
        if (same) return same;

        await requireSupport();
        await journal.guard();
        if (action === 'replace_access' && open.length > 0) fail('operation_already_pending');
        if (intents.length >= MOST_INTENTS) fail('operation_journal_full');
        const key = dependencies.newKey();
        if (!isOperationKey(key) || intents.some((intent) => intent.key === key)) {
          fail('operation_key_unavailable');
        }
        const intent: OperationIntent = {
          key,
          action,
          payload: wanted,
          state: 'prepared',
          hasBeenSent: false,
        };
        intents.push(intent);
        await journal.save();
        return intent;
      }),

    submit: (key: string, { challengeId, proof }: { challengeId: string; proof: string }) =>
      operate(async (journal) => {
        const intent = await journal.find(key);
        if (intent.state !== 'prepared' && intent.state !== 'rejected') fail('recover_operation_first');
        if (!isUuid(challengeId) || !isActionProof(proof)) fail('reauth_required');
        await requireSupport();

        intent.state = 'sending';
        intent.hasBeenSent = true;
        await journal.save();
        let answer: unknown;
        try {
          answer = await dependencies.send({
            method: 'post',
            path:
              intent.action === 'replace_access'
                ? '/access-operations/replace/'
                : '/access-operations/cancel/',
            key,
            body: { payload: intent.payload, challenge_id: challengeId, action_proof: proof },
          });
        } catch (error) {
          await journal.guard();
          const code = codeOf(error);
          const refused = REJECTIONS.includes(code);
          intent.state = refused ? 'rejected' : 'unknown';
          await journal.save();
          fail(refused ? code : 'operation_outcome_unknown');
        }
        return applyAnswer(journal, intent, answer);
      }),

    recover: (key: string) =>
      operate(async (journal) => {
        const intent = await journal.find(key);
        if (intent.state === 'prepared' || intent.state === 'rejected') return intent;
        try {
          const answer = await dependencies.send(
            intent.receipt
              ? { method: 'get', path: `/access-operations/${intent.receipt.operation_id}/` }
              : { method: 'post', path: '/access-operations/lookup/', key, body: {} },
          );
          return await applyAnswer(journal, intent, answer);
        } catch (error) {
          await journal.guard();
          const code = codeOf(error);
          const tellsMore = code === 'operation_identity_mismatch' || code === 'invalid_operation_response';
          fail(tellsMore ? code : 'operation_outcome_unknown');
        }
      }),

    /** For an operation that the backend doesn't know: the next submit repeats it under the same key. */
    allowSameRequestRetry: (key: string) =>
      operate(async (journal) => {
        const intent = await journal.find(key);
        const uncertain = intent.state === 'unknown' || intent.state === 'sending';
        if (!uncertain || intent.receipt) fail('operation_state_conflict');
        intent.state = 'prepared';
        await journal.save();
        return intent;
      }),

    discardUnsent: (key: string) =>
      operate(async (journal) => {
        const intent = await journal.find(key);
        if (intent.hasBeenSent || intent.state !== 'prepared' || intent.receipt) {
          fail('operation_may_have_been_sent');
        }
        await journal.remove(intent);
      }),

    dismissTerminal: (key: string) =>
      operate(async (journal) => {
        const intent = await journal.find(key);
        if (intent.state !== 'terminal') fail('operation_not_terminal');
        await journal.remove(intent);
      }),
  };
}

export type AccessOperationJournal = ReturnType<typeof createAccessOperationJournal>;

export function newOperationKey(): string {
  try {
    return `access:${randomUUID()}`;
  } catch {
    const digits = () => Math.random().toString(36).slice(2);
    return `access:${Date.now().toString(36)}:${digits()}:${digits()}`;
  }
}

/** The name of the keychain entry that holds the journal of this owner on this installation. */
export function operationStoreKey(scope: Pick<OperationScope, 'ownerId' | 'installationId'>): string {
  if (!isNumericId(scope.ownerId) || !isUuid(scope.installationId)) fail('operation_scope_invalid');
  return `access_operation_${scope.ownerId}_${scope.installationId.toLowerCase()}`;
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

const STATUSES = ['pending', 'succeeded', 'failed', 'compensating', 'needs_review'] as const;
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

function concerns(receipt: OperationReceipt, intent: OperationIntent): boolean {
  if (intent.receipt && intent.receipt.operation_id !== receipt.operation_id) return false;
  if (intent.action === 'cancel_replacement') return intent.payload.operation_id === receipt.operation_id;
  return receipt.status !== 'succeeded' || receipt.result.old_access_id === intent.payload.old_access_id;
}

function isFinal(receipt: OperationReceipt): boolean {
  return receipt.status === 'succeeded' || receipt.status === 'failed';
}

interface OpenJournal {
  /** Fails when somebody else is signed in by now, or may no longer manage the account. */
  guard(): Promise<void>;
  load(): Promise<OperationIntent[]>;
  find(key: string): Promise<OperationIntent>;
  remove(intent: OperationIntent): Promise<void>;
  save(): Promise<void>;
}

/** The stored journal of one scope during one operation; changes to the loaded intents take effect with `save`. */
function openJournal(dependencies: AccessJournalDependencies, scope: OperationScope): OpenJournal {
  const { ownerId, installationId, epoch } = scope;
  let intents: OperationIntent[] = [];

  const journal: OpenJournal = {
    async guard() {
      const now = await dependencies.scope();
      const same =
        now?.canManage &&
        now.ownerId === ownerId &&
        now.installationId === installationId &&
        now.epoch === epoch;
      if (!same) fail('account_changed');
    },
    async load() {
      const text = await dependencies.read(scope).catch(() => fail('operation_storage_unavailable'));
      await journal.guard();
      intents = text ? readIntents(text, scope) : [];
      return intents;
    },
    async find(key) {
      await journal.load();
      return intents.find((intent) => intent.key === key) ?? fail('operation_not_found');
    },
    async remove(intent) {
      intents = intents.filter((other) => other !== intent);
      await journal.save();
    },
    async save() {
      await journal.guard();
      const text = JSON.stringify({ version: 1, ownerId, installationId, intents });
      await dependencies.write(scope, text).catch(() => fail('operation_storage_unavailable'));
      await journal.guard();
    },
  };
  return journal;
}

/** One broken rule makes the whole journal unreadable: a repaired one could repeat or forget an operation. */
function readIntents(text: string, scope: OperationScope): OperationIntent[] {
  try {
    const record = asRecord(JSON.parse(text));
    const list = record?.intents;
    const ours =
      record?.version === 1 &&
      record.ownerId === scope.ownerId &&
      record.installationId === scope.installationId;
    if (!ours || !Array.isArray(list) || list.length > MOST_INTENTS) fail(UNREADABLE);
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

const STATES = ['prepared', 'sending', 'unknown', 'rejected', 'accepted', 'terminal'] as const;

function fail(code: string): never {
  throw new AccessOperationError(code);
}

function codeOf(error: unknown): string {
  return error instanceof AccessOperationError ? error.code : 'operation_outcome_unknown';
}

function hasExactly(record: JsonRecord, fields: readonly string[]): boolean {
  return (
    Object.keys(record).length === fields.length && fields.every((field) => Object.hasOwn(record, field))
  );
}

function isOneOf<T extends string>(list: readonly T[], value: unknown): value is T {
  return list.includes(value as T);
}

function copyOf<T>(value: T): T {
  return value === undefined ? value : JSON.parse(JSON.stringify(value));
}
