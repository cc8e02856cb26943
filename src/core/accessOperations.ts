/*
 * Keeps a stored list of access operations and takes each from its first record to a receipt from
 * the backend. A method waits its turn, takes the current scope, opens a journal for it, loads the
 * list, changes an intent and saves the whole list. An intent starts as prepared and becomes
 * sending on submit; the answer makes it accepted or terminal, an error rejected or unknown. The
 * scope is compared again around storage access and after answers, so a change of account ends the
 * method.
 */
import { randomUUID } from '@/platform/random';
import { asRecord } from '@/tools/jsonRecord';
import {
  isFinal,
  MOST_INTENTS,
  operationPayload,
  operationReceipt,
  readIntents,
  type AccessAction,
  type OperationIntent,
  type OperationReceipt,
} from './operationRecords';
import type { OperationRequest } from './operationRequests';
import {
  AccessOperationError,
  copyOf,
  fail,
  isActionProof,
  isNumericId,
  isOperationKey,
  isSameScope,
  isUuid,
} from './operationRules';
import type { OperationScope } from './records';
import { createSerialChain } from '@/tools/serialChain';

interface AccessJournalDependencies {
  scope(): Promise<OperationScope | null>;
  read(scope: OperationScope): Promise<string | null | undefined>;
  write(scope: OperationScope, text: string): Promise<void>;
  /** The answer's body; fails with an `AccessOperationError`. */
  send(request: OperationRequest): Promise<unknown>;
  enabled(): Promise<boolean>;
  newKey(): string;
}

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
  // Each save writes the whole list, so two methods that overlapped between load and save would
  // lose one of the changes.
  const inOrder = createSerialChain();

  /** Runs one operation of the journal on behalf of whoever is signed in when it starts. */
  function operate<T>(work: (journal: OpenJournal) => Promise<T>): Promise<T> {
    return inOrder(async () => {
      const scope = await dependencies.scope();
      if (!scope?.canManage || !scope.ownerId || !scope.installationId) fail('owner_required');
      return copyOf(await work(openJournal(dependencies, scope)));
    });
  }

  // Asked only for a new intent and for a submit; recovering, discarding and dismissing go on
  // without it, so stored operations can still be settled.
  async function requireSupport(): Promise<void> {
    if (!(await dependencies.enabled())) fail('safe_replacement_unavailable');
  }

  // Checks everything before it touches the intent. When a check fails, the stored state stays:
  // sending after a submit, so that recovering is the next step.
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
        // Preparing the same request twice gives the open intent with its old key. Payloads are
        // compared as JSON text, so the order of properties counts.
        const same = open.find((intent) => JSON.stringify(intent.payload) === JSON.stringify(wanted));
        if (same) return same;

        await requireSupport();
        await journal.guard();
        // A replacement with another payload has to wait until the first is terminal or discarded;
        // different cancellations may stand side by side.
        if (action === 'replace_access' && open.length > 0) fail('operation_already_pending');
        // Terminal intents count too, until they are dismissed.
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

        // Saved before the request leaves: if the application dies on the way, the next start
        // finds sending, which can be neither submitted nor discarded, only recovered or
        // explicitly released for a retry.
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
          // For example, operation_busy gives rejected and may be submitted again, while an error
          // that is no AccessOperationError gives unknown, since the request may have arrived.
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
          // The operation id is known only from a receipt; without one, the key has to identify
          // the operation.
          const answer = await dependencies.send(
            intent.receipt
              ? { method: 'get', path: `/access-operations/${intent.receipt.operation_id}/` }
              : { method: 'post', path: '/access-operations/lookup/', key, body: {} },
          );
          // The await keeps a failure of applyAnswer inside this try; a bare return would let it
          // pass the catch.
          return await applyAnswer(journal, intent, answer);
        } catch (error) {
          await journal.guard();
          const code = codeOf(error);
          // Nothing is saved here, so recovering can be repeated. Other failures, also those of
          // storage, are reported as an unknown outcome.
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
        // hasBeenSent stays true, which keeps discardUnsent from dropping an intent that may have
        // arrived after all.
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

export function newOperationKey(): string {
  try {
    return `access:${randomUUID()}`;
  } catch {
    // Drops the leading "0." of a fraction in base 36: 0.5 is written 0.i and gives i.
    const digits = () => Math.random().toString(36).slice(2);
    return `access:${Date.now().toString(36)}:${digits()}:${digits()}`;
  }
}

/** The name of the keychain entry that holds the journal of this owner on this installation. */
export function operationStoreKey(scope: Pick<OperationScope, 'ownerId' | 'installationId'>): string {
  if (!isNumericId(scope.ownerId) || !isUuid(scope.installationId)) fail('operation_scope_invalid');
  return `access_operation_${scope.ownerId}_${scope.installationId.toLowerCase()}`;
}

/**
 * The first receipt fixes the operation id for later ones. A cancellation names its operation in
 * the payload; a replacement is matched by the old access id only once it has succeeded.
 */
function concerns(receipt: OperationReceipt, intent: OperationIntent): boolean {
  if (intent.receipt && intent.receipt.operation_id !== receipt.operation_id) return false;
  if (intent.action === 'cancel_replacement') return intent.payload.operation_id === receipt.operation_id;
  return receipt.status !== 'succeeded' || receipt.result.old_access_id === intent.payload.old_access_id;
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
  const { ownerId, installationId } = scope;
  // Shared by the methods below. load and find hand out these very objects, so the next save
  // writes changes made to them; a new load replaces them and forgets unsaved changes.
  let intents: OperationIntent[] = [];

  const journal: OpenJournal = {
    async guard() {
      if (!isSameScope(scope, await dependencies.scope())) fail('account_changed');
    },
    async load() {
      const text = await dependencies.read(scope).catch(() => fail('operation_storage_unavailable'));
      // The account may have changed during the read; the text must not reach the next user.
      await journal.guard();
      intents = text ? readIntents(text, scope) : [];
      return intents;
    },
    async find(key) {
      await journal.load();
      return intents.find((intent) => intent.key === key) ?? fail('operation_not_found');
    },
    // Compares by identity, so the intent must come from the latest load of this same journal.
    async remove(intent) {
      intents = intents.filter((other) => other !== intent);
      await journal.save();
    },
    async save() {
      await journal.guard();
      const text = JSON.stringify({ version: 1, ownerId, installationId, intents });
      await dependencies.write(scope, text).catch(() => fail('operation_storage_unavailable'));
      // The text is already written here, but failing stops the caller: a submit, for instance,
      // sends nothing once the account has changed.
      await journal.guard();
    },
  };
  return journal;
}

function codeOf(error: unknown): string {
  return error instanceof AccessOperationError ? error.code : 'operation_outcome_unknown';
}
