import type { OperationRequest } from '@/core/operationRequests';
import { AccessOperationError, fail, isActionProof, isUuid } from '@/core/operationRules';
import type { OperationScope } from '@/core/records';
import type { TextPart } from '@/i18n/textKey';
import { requireScope, type IdentityOperationJournal } from './identityJournal';
import {
  identityInventory,
  successData,
  type IdentityIntent,
  type IdentityInventory,
} from './identityRecords';

/** A code that the dialog has a text for. */
type ShownCode = TextPart<'identities.errors.'>;

type Stage = 'closed' | 'loading' | 'list' | 'confirm' | 'code' | 'pending';

export interface IdentityFlowState {
  stage: Stage;
  busy: boolean;
  error: ShownCode | null;
  inventory: IdentityInventory | null;
  intent: IdentityIntent | null;
}

interface IdentityFlowDependencies {
  scope(): Promise<OperationScope | null>;
  journal: IdentityOperationJournal;
  enabled(): Promise<boolean>;
  send(request: OperationRequest): Promise<unknown>;
  publish(state: IdentityFlowState): void;
}

export const CLOSED_FLOW: IdentityFlowState = {
  stage: 'closed',
  busy: false,
  error: null,
  inventory: null,
  intent: null,
};

const UNAVAILABLE = 'identity_management_unavailable';
const UNKNOWN = 'operation_outcome_unknown';
const OUTDATED: readonly ShownCode[] = ['account_revision_conflict', 'identity_not_found'];
const SHOWN: readonly ShownCode[] = [
  UNAVAILABLE,
  UNKNOWN,
  ...OUTDATED,
  'verified_email_required',
  'invalid_code',
  'rate_limited',
  'last_verified_identity',
  'operation_already_pending',
  'operation_storage_unavailable',
  'operation_journal_unreadable',
];

type Step = <T>(call: () => Promise<T>) => Promise<T>;

/** The steps from the list of sign-in methods to an unlinked one. Failures end up in the published state. */
export function createIdentityManagementFlow(dependencies: IdentityFlowDependencies) {
  const { journal } = dependencies;
  let state = CLOSED_FLOW;
  let generation = 0;
  let scope: OperationScope | null = null;
  let challengeId: string | null = null;

  function change(changes: Partial<IdentityFlowState>): void {
    state = { ...state, ...changes };
    dependencies.publish({ ...state });
  }

  function end(): void {
    generation += 1;
    scope = null;
    challengeId = null;
    change(CLOSED_FLOW);
  }

  /** Runs an action; after each of its steps, the session must still be the one that the flow was opened in. */
  async function run(
    work: (step: Step) => Promise<void>,
    stageAfter: (error: string) => Stage,
  ): Promise<void> {
    const mine = generation;
    const guard = async () => {
      const now = await dependencies.scope();
      if (mine !== generation) fail('operation_scope_changed');
      requireScope(scope, now);
    };
    change({ busy: true, error: null });
    try {
      await guard();
      await work(async (call) => {
        const result = await call();
        await guard();
        return result;
      });
    } catch (error) {
      if (mine !== generation) return;
      if (codeOf(error) === 'operation_scope_changed') return end();
      // The feature gave the list that is on the screen, so it exists: only asking about it has failed.
      const isThere = codeOf(error) === UNAVAILABLE && state.inventory !== null;
      const shown = isThere ? 'temporarily_unavailable' : shownCode(error);
      change({ stage: stageAfter(shown), busy: false, error: shown });
    }
  }

  /** For requests that change nothing in the account: one without an answer has failed, with no outcome to find out. */
  async function send(request: OperationRequest): Promise<unknown> {
    try {
      return await dependencies.send(request);
    } catch (error) {
      throw codeOf(error) === UNKNOWN ? new AccessOperationError('temporarily_unavailable') : error;
    }
  }

  async function load(step: Step): Promise<void> {
    let intent = await step(journal.list);
    if (isOutcomeOpen(intent)) {
      try {
        intent = await step(journal.recover);
      } catch (error) {
        await step(async () => undefined);
        return change({ stage: 'pending', intent, busy: false, error: shownCode(error) });
      }
    }
    const inventory = identityInventory(
      await step(() => send({ method: 'get', path: '/account/identities/' })),
    );
    const isOpen = intent !== null && intent.state !== 'succeeded';
    change({ inventory, intent, busy: false, error: null, stage: isOpen ? 'confirm' : 'list' });
  }

  const inPlace = () => state.stage;

  return {
    async open(): Promise<void> {
      end();
      const mine = generation;
      change({ stage: 'loading', busy: true });
      const now = await dependencies.scope().catch(() => null);
      if (mine !== generation) return;
      if (!now?.canManage) return change({ stage: 'list', busy: false, error: UNAVAILABLE });
      scope = now;
      await run(
        async (step) => {
          // An open request can still be checked when the feature is off.
          const intent = await step(journal.list);
          if (!intent && !(await step(dependencies.enabled))) fail(UNAVAILABLE);
          await load(step);
        },
        () => 'list',
      );
    },

    async select(identityId: string): Promise<void> {
      const { inventory } = state;
      if (state.busy || state.stage !== 'list' || !inventory) return;
      const identity = inventory.identities.find(({ identity_id }) => identity_id === identityId);
      if (!identity?.can_unlink || inventory.identities.length < 2) {
        return change({ error: 'last_verified_identity' });
      }
      const payload = { identity_id: identityId, expected_revision: inventory.revision };
      await run(
        async (step) => {
          const intent = await step(() => journal.prepare(payload));
          change({ intent, busy: false, stage: isOutcomeOpen(intent) ? 'pending' : 'confirm' });
        },
        () => 'list',
      );
    },

    async sendCode(): Promise<void> {
      const { intent, stage } = state;
      if (state.busy || !intent || (stage !== 'confirm' && stage !== 'code')) return;
      await run(async (step) => {
        const body = { action: 'unlink_identity', payload: intent.payload };
        const answer = await step(() =>
          send({ method: 'post', path: '/account-actions/reauth/start/', body }),
        );
        const { challenge_id, method } = successData(answer);
        if (!isUuid(challenge_id) || method !== 'verified_email') fail('invalid_identity_response');
        challengeId = challenge_id;
        change({ stage: 'code', busy: false });
      }, inPlace);
    },

    async confirm(code: string): Promise<void> {
      const { intent } = state;
      const challenge = challengeId;
      if (state.busy || state.stage !== 'code' || !intent || !challenge) return;
      if (!/^[0-9]{6}$/.test(code)) return change({ error: 'invalid_code' });
      let isSubmitted = false;
      await run(
        async (step) => {
          const body = { challenge_id: challenge, code };
          const answer = successData(
            await step(() => send({ method: 'post', path: '/account-actions/reauth/verify/', body })),
          );
          const proof = answer.action_proof;
          if (answer.challenge_id !== challenge || !isActionProof(proof)) fail('invalid_identity_response');
          challengeId = null; // a proof is used once
          isSubmitted = true;
          try {
            const done = await step(() => journal.submit(intent.key, { challengeId: challenge, proof }));
            // The method is gone from the list, also if that can't be read now.
            change({ intent: done, inventory: null, stage: 'loading' });
          } catch (error) {
            // What the journal made of it decides what may be done next.
            const stored = await step(() => journal.list().catch(() => intent));
            // A request for a list that has changed since can only be dropped.
            const isOutdated = OUTDATED.some((code) => code === codeOf(error));
            change({ intent: stored, ...(isOutdated && { inventory: null }) });
            throw error;
          }
          await load(step);
        },
        (error) => {
          if (state.intent?.state === 'succeeded') return 'list';
          if (!isSubmitted) return 'code';
          // Also where the journal couldn't store that the outcome is unknown: no new code is taken before it is known.
          return error === UNKNOWN || isOutcomeOpen(state.intent) ? 'pending' : 'confirm';
        },
      );
    },

    async refresh(): Promise<void> {
      if (state.busy || state.stage === 'closed') return;
      await run(load, () => (state.intent?.hasBeenSent ? 'pending' : 'list'));
    },

    async retrySameRequest(): Promise<void> {
      if (state.busy || state.stage !== 'pending') return;
      await run(async (step) => {
        const intent = await step(journal.allowSameRequestRetry);
        challengeId = null;
        change({ intent, stage: 'confirm', busy: false });
      }, inPlace);
    },

    async discard(): Promise<void> {
      if (state.busy) return;
      await run(async (step) => {
        await step(journal.discard);
        challengeId = null;
        change({ intent: null });
        await load(step);
      }, inPlace);
    },

    close: end,
  };
}

/** A refused request, or one that never left, for a list that has changed since: no code can make it succeed. */
export function isOutdated({ intent, inventory }: IdentityFlowState): boolean {
  return canDiscard(intent) && intent?.payload.expected_revision !== inventory?.revision;
}

export function canDiscard(intent: IdentityIntent | null): boolean {
  return intent?.state === 'rejected' || (intent?.state === 'prepared' && !intent.hasBeenSent);
}

function isOutcomeOpen(intent: IdentityIntent | null): boolean {
  return intent?.state === 'unknown' || intent?.state === 'sending';
}

function codeOf(error: unknown): string {
  return error instanceof AccessOperationError ? error.code : '';
}

function shownCode(error: unknown): ShownCode {
  const code = codeOf(error);
  // The proof was lost on its way: only a new code helps, which is what that text says.
  if (code === 'challenge_already_verified') return 'invalid_code';
  return SHOWN.find((one) => one === code) ?? 'temporarily_unavailable';
}
