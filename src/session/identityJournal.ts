import type { OperationRequest } from '@/core/operationRequests';
import { operationStoreKey } from '@/core/accessOperations';
import {
  AccessOperationError,
  copyOf,
  fail,
  isActionProof,
  isOperationKey,
  isSameScope,
  isUuid,
} from '@/core/operationRules';
import type { OperationScope } from '@/core/records';
import { createSerialChain } from '@/tools/serialChain';
import {
  identityPayload,
  identityReceipt,
  readIdentityIntent,
  successData,
  type IdentityIntent,
  type IdentityUnlinkPayload,
} from './identityRecords';

interface IdentityJournalDependencies {
  scope(): Promise<OperationScope | null>;
  read(scope: OperationScope): Promise<string | null>;
  write(scope: OperationScope, text: string): Promise<void>;
  /** The answer's body; fails with an `AccessOperationError`. */
  send(request: OperationRequest): Promise<unknown>;
  enabled(): Promise<boolean>;
  newKey(): string;
}

/** Refusals after which the same request may be sent again with a new confirmation. */
const REJECTIONS = [
  'reauth_required',
  'invalid_code',
  'verified_email_required',
  'account_revision_conflict',
  'identity_not_found',
  'last_verified_identity',
];

/**
 * The one unlink of a sign-in method that may be open: stored before it is sent, with one key for life, and
 * replaced only when its outcome is known. Every method gives copies.
 */
export function createIdentityOperationJournal(dependencies: IdentityJournalDependencies) {
  const { enabled, send, newKey } = dependencies;
  const inOrder = createSerialChain();

  function operate<T>(work: (record: OpenRecord) => Promise<T>): Promise<T> {
    return inOrder(async () => {
      const scope = await dependencies.scope();
      if (!scope?.canManage) fail('owner_required');
      return copyOf(await work(openRecord(dependencies, scope)));
    });
  }

  /** Settles the request by its proof. */
  async function applyAnswer(record: OpenRecord, intent: IdentityIntent, answer: unknown) {
    await record.guard();
    const receipt = identityReceipt(successData(answer), intent.payload);
    return record.save({ ...intent, state: 'succeeded', receipt });
  }

  return {
    list: () => operate((record) => record.load()),

    prepare: (wanted: IdentityUnlinkPayload) =>
      operate(async (record) => {
        const payload = identityPayload(wanted);
        const known = await record.load();
        if (known && known.state !== 'succeeded') {
          if (JSON.stringify(known.payload) === JSON.stringify(payload)) return known;
          fail('operation_already_pending');
        }
        if (!(await enabled())) fail('identity_management_unavailable');
        await record.guard();
        const key = newKey();
        if (!isOperationKey(key) || key === known?.key) fail('operation_key_unavailable');
        return record.save({ key, payload, state: 'prepared', hasBeenSent: false });
      }),

    submit: (key: string, { challengeId, proof }: { challengeId: string; proof: string }) =>
      operate(async (record) => {
        const intent = await record.load();
        const isReady = intent?.state === 'prepared' || intent?.state === 'rejected';
        if (!intent || !isReady || intent.key !== key) fail('recover_operation_first');
        if (!isUuid(challengeId) || !isActionProof(proof)) fail('reauth_required');
        if (!(await enabled())) fail('identity_management_unavailable');
        await record.guard();

        const sending = await record.save({ ...intent, state: 'sending', hasBeenSent: true });
        try {
          const body = { payload: intent.payload, challenge_id: challengeId, action_proof: proof };
          const answer = await send({ method: 'post', path: '/account/identities/unlink/', key, body });
          return await applyAnswer(record, sending, answer);
        } catch (error) {
          await record.guard();
          const code = error instanceof AccessOperationError ? error.code : '';
          const isRefused = REJECTIONS.includes(code);
          await record.save({ ...sending, state: isRefused ? 'rejected' : 'unknown' });
          fail(isRefused ? code : 'operation_outcome_unknown');
        }
      }),

    /** Asks what became of a request that was sent. */
    recover: () =>
      operate(async (record) => {
        const intent = await record.load();
        if (!intent?.hasBeenSent || intent.state === 'succeeded') return intent;
        try {
          const path = '/account/identities/operations/lookup/';
          return await applyAnswer(
            record,
            intent,
            await send({ method: 'post', path, key: intent.key, body: {} }),
          );
        } catch {
          await record.guard();
          fail('operation_outcome_unknown');
        }
      }),

    discard: () =>
      operate(async (record) => {
        const intent = await record.load();
        const isSettled = intent?.state === 'rejected' || intent?.state === 'succeeded';
        if (intent?.hasBeenSent && !isSettled) fail('operation_may_have_been_sent');
        await record.save(null);
      }),

    /** The next submit repeats the request under the same key. */
    allowSameRequestRetry: () =>
      operate(async (record) => {
        const intent = await record.load();
        if (intent?.state !== 'unknown' && intent?.state !== 'sending') fail('operation_state_conflict');
        return record.save({ ...intent, state: 'prepared' });
      }),
  };
}

export type IdentityOperationJournal = ReturnType<typeof createIdentityOperationJournal>;

/** The name of the keychain entry that holds the journal of this owner on this installation. */
export function identityStoreKey(scope: Pick<OperationScope, 'ownerId' | 'installationId'>): string {
  return operationStoreKey(scope).replace(/^access_operation_/, 'account_identity_');
}

/** Fails when somebody else is signed in by now, or may no longer manage the account. */
export function requireScope(scope: OperationScope | null, now: OperationScope | null): void {
  if (!isSameScope(scope, now)) fail('operation_scope_changed');
}

interface OpenRecord {
  guard(): Promise<void>;
  load(): Promise<IdentityIntent | null>;
  save<T extends IdentityIntent | null>(intent: T): Promise<T>;
}

/** The stored record during one operation of the journal. */
function openRecord(dependencies: IdentityJournalDependencies, scope: OperationScope): OpenRecord {
  const { ownerId, installationId } = scope;
  const guard = async () => requireScope(scope, await dependencies.scope());
  const unavailable = () => fail('operation_storage_unavailable');
  return {
    guard,
    async load() {
      const text = await inTurn(() => dependencies.read(scope)).catch(unavailable);
      await guard();
      return text ? readIdentityIntent(text, scope) : null;
    },
    async save(intent) {
      await guard();
      const text = JSON.stringify({ version: 1, ownerId, installationId, intent });
      await inTurn(() => dependencies.write(scope, text)).catch(unavailable);
      await guard();
      return intent;
    },
  };
}

/** Makes a failed promise of an error that is thrown at once, as for a scope that can't be part of a key. */
async function inTurn<T>(work: () => Promise<T>): Promise<T> {
  return work();
}
