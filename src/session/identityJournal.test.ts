import { newOperationKey } from '@/core/accessOperations';
import { AccessOperationError } from '@/core/operationRules';
import type { OperationRequest } from '@/core/operationRequests';
import { createIdentityManagementFlow, isOutdated, type IdentityFlowState } from './identityFlow';
import { createIdentityOperationJournal, identityStoreKey } from './identityJournal';
import { identityInventory } from './identityRecords';

const INSTALLATION = '0A0A0A0A-1111-4222-8333-444444444444';
const OPERATION = '11111111-2222-4333-8444-555555555555';
const OLD = 'ab'.repeat(32);
const NEW = 'cd'.repeat(32);
const confirmation = { challengeId: OPERATION, proof: 'p'.repeat(32) };
const telegram = { identity_id: 'telegram', expected_revision: OLD };
const receipt = {
  operation_id: OPERATION,
  status: 'succeeded',
  unlinked_identity_id: 'telegram',
  revision: NEW,
};
const both = [
  { identity_id: 'email', provider: 'email', label: 'ann@example.org', can_unlink: true },
  { identity_id: 'telegram', provider: 'telegram', label: 'Telegram 7', can_unlink: true },
];
const ok = (data: unknown) => ({ success: true, data });
const refuse = (code: string) => () => {
  throw new AccessOperationError(code);
};

/** A journal over a text in memory, with a backend that answers by path. */
function setUp() {
  const world = {
    scope: { ownerId: '12', installationId: INSTALLATION, epoch: 1, canManage: true },
    text: null as string | null,
    sent: [] as OperationRequest[],
    enabled: true,
    failingWrites: 0,
    answers: {
      '/account/identities/': () => ok({ identities: both, revision: OLD }),
      '/account/identities/unlink/': () => ok(receipt),
      '/account/identities/operations/lookup/': refuse('operation_not_found'),
      '/account-actions/reauth/start/': () => ok({ challenge_id: OPERATION, method: 'verified_email' }),
      '/account-actions/reauth/verify/': () =>
        ok({ challenge_id: OPERATION, action_proof: confirmation.proof }),
    } as Record<string, () => unknown>,
  };
  const dependencies = {
    scope: async () => ({ ...world.scope }),
    enabled: async () => world.enabled,
    send: async (request: OperationRequest) => {
      world.sent.push(request);
      return world.answers[request.path]!();
    },
  };
  const journal = createIdentityOperationJournal({
    ...dependencies,
    read: async () => world.text,
    write: async (_scope, text) => {
      if (world.failingWrites-- > 0) throw new Error('The keychain is busy');
      world.text = text;
    },
    newKey: newOperationKey,
  });
  let state!: IdentityFlowState;
  const flow = createIdentityManagementFlow({ ...dependencies, journal, publish: (next) => (state = next) });
  const unlinks = () => world.sent.filter(({ path }) => path.endsWith('/unlink/'));
  return { world, journal, flow, state: () => state, unlinks };
}

const codeOf = (promise: Promise<unknown>) =>
  promise.then(
    () => 'done',
    (error) => (error as AccessOperationError).code,
  );

test('one request is open at a time, stored as sent before it leaves, and settled by its receipt', async () => {
  const { world, journal } = setUp();
  const first = await journal.prepare(telegram);
  expect(await journal.prepare({ ...telegram })).toEqual(first);
  const other = { identity_id: 'email', expected_revision: OLD };
  expect(await codeOf(journal.prepare(other))).toBe('operation_already_pending');
  world.answers['/account/identities/unlink/'] = () => {
    expect(JSON.parse(world.text!).intent).toMatchObject({ state: 'sending', hasBeenSent: true });
    return ok(receipt);
  };
  expect(await journal.submit(first.key, confirmation)).toMatchObject({ state: 'succeeded', receipt });
  expect((await journal.prepare(other)).key).not.toBe(first.key);
});

test.each([
  ['invalid_code', 'invalid_code', 'rejected'],
  ['last_verified_identity', 'last_verified_identity', 'rejected'],
  ['idempotency_conflict', 'operation_outcome_unknown', 'unknown'],
  ['operation_outcome_unknown', 'operation_outcome_unknown', 'unknown'],
])('a submit that fails with %s is %s', async (code, raised, stored) => {
  const { world, journal } = setUp();
  const { key } = await journal.prepare(telegram);
  world.answers['/account/identities/unlink/'] = refuse(code);
  expect(await codeOf(journal.submit(key, confirmation))).toBe(raised);
  expect(await journal.list()).toMatchObject({ key, state: stored });
  expect(await codeOf(journal.discard())).toBe(
    stored === 'rejected' ? 'done' : 'operation_may_have_been_sent',
  );
});

test.each([
  { ...receipt, revision: OLD },
  { ...receipt, unlinked_identity_id: 'email' },
  { ...receipt, status: 'pending' },
])(
  'an answer that proves nothing leaves the outcome open, and the repeat has the same key (%#)',
  async (data) => {
    const { world, journal, unlinks } = setUp();
    const { key } = await journal.prepare(telegram);
    world.answers['/account/identities/unlink/'] = () => ok(data);
    expect(await codeOf(journal.submit(key, confirmation))).toBe('operation_outcome_unknown');
    expect(await codeOf(journal.recover())).toBe('operation_outcome_unknown');
    expect(await codeOf(journal.submit(key, confirmation))).toBe('recover_operation_first');
    await journal.allowSameRequestRetry();
    expect(await codeOf(journal.discard())).toBe('operation_may_have_been_sent');
    world.answers['/account/identities/unlink/'] = () => ok(receipt);
    await journal.submit(key, confirmation);
    expect(unlinks().map((request) => request.key)).toEqual([key, key]);
  },
);

test('a sign-out while the request is out writes nothing more', async () => {
  const { world, journal } = setUp();
  const { key } = await journal.prepare(telegram);
  world.answers['/account/identities/unlink/'] = () => {
    world.scope = { ...world.scope, epoch: 2 };
    return ok(receipt);
  };
  expect(await codeOf(journal.submit(key, confirmation))).toBe('operation_scope_changed');
  expect(JSON.parse(world.text!).intent.state).toBe('sending');
});

test.each([
  '{',
  '[]',
  '{"version":2}',
  `{"version":1,"ownerId":"13","installationId":"${INSTALLATION}","intent":null}`,
])('a record that breaks a rule is never overwritten: %s', async (text) => {
  const { world, journal } = setUp();
  world.text = text;
  expect(await codeOf(journal.prepare(telegram))).toBe('operation_journal_unreadable');
  expect(await codeOf(journal.discard())).toBe('operation_journal_unreadable');
  expect(world.text).toBe(text);
});

test('the record has an entry of its own for each owner and installation', () => {
  const name = identityStoreKey({ ownerId: '12', installationId: INSTALLATION });
  expect(name).toBe(`account_identity_12_${INSTALLATION.toLowerCase()}`);
});

const apple = (id: string) => ({ identity_id: id, provider: 'apple', label: 'Apple', can_unlink: true });

test.each([
  [both, true],
  [[apple('apple:1'), apple(`apple:${'9'.repeat(19)}`)], true],
  [[apple('apple:0')], false],
  [[apple('apple')], false],
  [[apple('email')], false],
  [[both[0], both[0]], false],
  [[{ ...both[0], label: 'two\nlines' }], false],
  [[{ ...both[0], label: 'x'.repeat(321) }], false],
  [Array.from({ length: 21 }, (_, index) => apple(`apple:${index + 1}`)), false],
])('a list of sign-in methods is taken whole or not at all (%#)', (identities, isValid) => {
  const read = async () => identityInventory(ok({ identities, revision: OLD }));
  return expect(codeOf(read())).resolves.toBe(isValid ? 'done' : 'invalid_identity_response');
});

test('from the list to an unlinked method', async () => {
  const { world, flow, state, unlinks } = setUp();
  await flow.open();
  await flow.select('telegram');
  expect(state().stage).toBe('confirm');
  await flow.sendCode();
  world.answers['/account-actions/reauth/verify/'] = refuse('invalid_code');
  await flow.confirm('000000');
  expect(state()).toMatchObject({ stage: 'code', error: 'invalid_code' });
  // The proof was lost on its way back: only a new code helps.
  world.answers['/account-actions/reauth/verify/'] = refuse('challenge_already_verified');
  await flow.confirm('424242');
  expect(state()).toMatchObject({ stage: 'code', error: 'invalid_code' });
  world.answers['/account-actions/reauth/verify/'] = () =>
    ok({ challenge_id: OPERATION, action_proof: confirmation.proof });
  await flow.confirm('424242');
  expect(state()).toMatchObject({ stage: 'list', error: null, intent: { receipt } });
  expect(unlinks()).toHaveLength(1);
});

test('what was unlinked is offered no more, also while the list cannot be read', async () => {
  const { world, flow, state } = setUp();
  await flow.open();
  await flow.select('telegram');
  await flow.sendCode();
  world.answers['/account/identities/'] = refuse('operation_outcome_unknown');
  await flow.confirm('424242');
  expect(state()).toMatchObject({
    stage: 'list',
    inventory: null,
    intent: { receipt },
    error: 'temporarily_unavailable', // not that the outcome is unknown
  });
});

test('a lost answer is asked about first, and the request is never sent under a second key', async () => {
  const { world, flow, state, unlinks } = setUp();
  await flow.open();
  await flow.select('telegram');
  await flow.sendCode();
  world.answers['/account/identities/unlink/'] = refuse('operation_outcome_unknown');
  await flow.confirm('424242');
  expect(state()).toMatchObject({ stage: 'pending', error: 'operation_outcome_unknown' });
  flow.close();

  world.enabled = false; // what is open can be checked all the same
  world.answers['/account/identities/operations/lookup/'] = () => ok(receipt);
  await flow.open();
  expect(state()).toMatchObject({ stage: 'list', error: null, intent: { receipt } });
  expect(unlinks()).toHaveLength(1);
  expect(world.sent.filter(({ path }) => path.endsWith('/lookup/')).map(({ key }) => key)).toEqual([
    unlinks()[0]!.key,
  ]);
});

test('an outcome that could not be stored is asked about before another code is', async () => {
  const { world, flow, state, unlinks } = setUp();
  await flow.open();
  await flow.select('telegram');
  await flow.sendCode();
  world.answers['/account/identities/unlink/'] = () => {
    world.failingWrites = 1;
    return refuse('operation_outcome_unknown')();
  };
  await flow.confirm('424242');
  expect(state()).toMatchObject({ stage: 'pending', error: 'operation_storage_unavailable' });
  world.answers['/account/identities/operations/lookup/'] = () => ok(receipt);
  await flow.refresh();
  expect(state()).toMatchObject({ stage: 'list', error: null, intent: { receipt } });
  expect(unlinks()).toHaveLength(1);
});

test('a request refused for an older list can only be dropped', async () => {
  const { world, flow, state } = setUp();
  await flow.open();
  await flow.select('telegram');
  expect(isOutdated(state())).toBe(false);
  await flow.sendCode();
  world.answers['/account/identities/unlink/'] = refuse('account_revision_conflict');
  await flow.confirm('424242');
  expect(state()).toMatchObject({ stage: 'confirm', error: 'account_revision_conflict' });
  expect(isOutdated(state())).toBe(true);
  await flow.discard();
  expect(state()).toMatchObject({ stage: 'list', intent: null, error: null });
});

test('a change of account closes the flow, and the late answer changes nothing', async () => {
  const { world, flow, state } = setUp();
  await flow.open();
  const running = flow.select('telegram');
  world.scope = { ...world.scope, epoch: 2 };
  await running;
  expect(state()).toMatchObject({ stage: 'closed', inventory: null, intent: null });
});

test('a press that comes to nothing says so, also when only the question about the feature failed', async () => {
  const { world, flow, state } = setUp();
  await flow.open();
  world.enabled = false;
  await flow.select('telegram');
  expect(state()).toMatchObject({ stage: 'list', error: 'temporarily_unavailable' });
  world.enabled = true;
  await flow.select('telegram');
  await flow.sendCode();
  world.enabled = false;
  await flow.confirm('424242');
  expect(state()).toMatchObject({ stage: 'confirm', error: 'temporarily_unavailable' });
});

test('without the feature the sheet only reads', async () => {
  const { world, flow, state } = setUp();
  world.enabled = false;
  await flow.open();
  expect(state()).toMatchObject({ stage: 'list', inventory: null, error: 'identity_management_unavailable' });
});
