/*
 * Takes the operation journal through its life: an intent is prepared, submitted with a
 * confirmation, recovered or repeated when its outcome is unknown, and dismissed once finished.
 * Most tests work through the `world` of `setUp`, which the journal reads anew at each call; by
 * changing its text, answer or scope a test plays the store, the backend or the session. The last
 * tests look at the parts around the journal: receipts, permitted requests, error codes and the
 * keychain entry.
 */
import { simulated } from '@/platform/testing';

import { createAccessOperationJournal, newOperationKey, operationStoreKey } from './accessOperations';
import { AccessOperationError } from './operationRules';
import { operationReceipt } from './operationRecords';
import { operationRequestConfig, operationTransportError, type OperationRequest } from './operationRequests';
import { getDeviceId } from './identity';
import { saveOfflineSession } from './offlineSession';
import { accessOperationScope, protectedOperationStorage } from './operationScope';
import { storage } from './storage';

const INSTALLATION = '0A0A0A0A-1111-4222-8333-444444444444';
const OPERATION = '11111111-2222-4333-8444-555555555555';
const device = { platform: 'android', model: '', form_factor: 'phone', display_name: 'New phone' };
const replace = { old_access_id: '5', expected_revision: 'ab'.repeat(32), new_device: device };
const cancel = { operation_id: OPERATION };
/**
 * A proof of 32 characters is just long enough: a later test cuts off one and is refused.
 */
const confirmation = { challengeId: OPERATION, proof: 'p'.repeat(32) };
const receipt = { operation_id: OPERATION, status: 'pending', stage: 'preparing' };
const succeeded = {
  ...receipt,
  status: 'succeeded',
  stage: 'completed',
  result: { old_access_id: '5', new_access_id: '6' },
};

/** A journal over a text in memory, with a backend that answers what the test says. */
function setUp() {
  // The journal's whole surroundings. Tests replace `answer` and `text` halfway through, so the
  // functions below look them up when called and don't keep them.
  const world = {
    scope: { ownerId: '12', installationId: INSTALLATION, epoch: 1, canManage: true },
    text: null as string | null,
    sent: [] as OperationRequest[],
    answer: async (): Promise<unknown> => ({ success: true, data: receipt }),
    enabled: true,
  };
  const journal = createAccessOperationJournal({
    // A copy each time, because a test raises the epoch while a request is out. With one shared
    // object the scope remembered from before would change too, and the two could not differ.
    scope: async () => ({ ...world.scope }),
    read: async () => world.text,
    write: async (_scope, text) => {
      world.text = text;
    },
    send: async (request) => {
      // Noted before the answer is asked for, so requests that end in a refusal are counted as
      // well.
      world.sent.push(request);
      return world.answer();
    },
    enabled: async () => world.enabled,
    newKey: newOperationKey,
  });
  const refuse = (code: string) => async () => {
    throw new AccessOperationError(code);
  };
  return { world, journal, refuse };
}

/**
 * Makes one comparable string of either ending, so a refusal and a success can be checked the same
 * way.
 */
const codeOf = (promise: Promise<unknown>) =>
  promise.then(
    () => 'done',
    (error) => (error as AccessOperationError).code,
  );

test('the same wish is one intent, and only one replacement is open at a time', async () => {
  const { journal } = setUp();
  const first = await journal.prepare('replace_access', replace);
  // Blanks around the name don't make another wish: the intent that comes back is the first one,
  // key included.
  const spaced = { ...replace, new_device: { ...device, display_name: ' New phone ' } };
  expect(await journal.prepare('replace_access', spaced)).toEqual(first);
  const other = { ...replace, old_access_id: '7' };
  expect(await codeOf(journal.prepare('replace_access', other))).toBe('operation_already_pending');
  // A cancellation may be prepared beside the open replacement; the limit of one holds between
  // replacements.
  expect(await codeOf(journal.prepare('cancel_replacement', cancel))).toBe('done');
});

test('an intent is stored as sent before the request leaves, and settled by receipts', async () => {
  const { world, journal } = setUp();
  const { key } = await journal.prepare('replace_access', replace);
  world.answer = async () => {
    // Checked from inside the answer, while the request is still out. If the application ended at
    // this moment, the stored text would already say that the request may have arrived.
    expect(JSON.parse(world.text!).intents[0]).toMatchObject({ state: 'sending', hasBeenSent: true });
    return { success: true, data: receipt };
  };
  expect(await journal.submit(key, confirmation)).toMatchObject({ state: 'accepted', receipt });
  expect(world.sent).toEqual([
    {
      method: 'post',
      path: '/access-operations/replace/',
      key,
      body: { payload: replace, challenge_id: OPERATION, action_proof: confirmation.proof },
    },
  ]);

  world.answer = async () => ({ success: true, data: succeeded });
  expect((await journal.recover(key)).state).toBe('terminal');
  // The first answer left a receipt, so recovery can ask by operation id. Without a receipt it has
  // to look the operation up by key, as the next test shows.
  expect(world.sent[1]).toEqual({ method: 'get', path: `/access-operations/${OPERATION}/` });
  await journal.dismissTerminal(key);
  expect(await journal.list()).toEqual([]);
});

test('an unknown outcome can be repeated under the same key, never forgotten', async () => {
  const { world, journal, refuse } = setUp();
  const { key } = await journal.prepare('replace_access', replace);
  // Even a conflict over the key doesn't tell what became of the request, so it is reported as an
  // unknown outcome.
  world.answer = refuse('idempotency_conflict');
  expect(await codeOf(journal.submit(key, confirmation))).toBe('operation_outcome_unknown');
  expect(await codeOf(journal.submit(key, confirmation))).toBe('recover_operation_first');
  expect(await codeOf(journal.recover(key))).toBe('operation_outcome_unknown');
  // The second entry is already the lookup: the submit that was told to recover first sent
  // nothing.
  expect(world.sent[1]).toMatchObject({ path: '/access-operations/lookup/', key });

  // This permits another submit but doesn't wipe out that the request once left, which is why
  // discarding is still refused.
  await journal.allowSameRequestRetry(key);
  expect(await codeOf(journal.discardUnsent(key))).toBe('operation_may_have_been_sent');
  world.answer = async () => ({ success: true, data: receipt });
  await journal.submit(key, confirmation);
  // The third request, after the submit and the lookup. The same key lets the backend recognise a
  // repetition.
  expect(world.sent[2]!.key).toBe(key);
});

test('a refusal leaves the intent ready for a new proof', async () => {
  const { world, journal, refuse } = setUp();
  const { key } = await journal.prepare('replace_access', replace);
  expect(await codeOf(journal.submit(key, { ...confirmation, proof: 'p'.repeat(31) }))).toBe(
    'reauth_required',
  );
  // The short proof was turned down on the device, before any request was made.
  expect(world.sent).toEqual([]);
  world.answer = refuse('access_revision_conflict');
  expect(await codeOf(journal.submit(key, confirmation))).toBe('access_revision_conflict');
  // Unlike an unknown outcome, a plain refusal ends the attempt: the next submit isn't told to
  // recover first.
  expect((await journal.list())[0]!.state).toBe('rejected');
  expect(await codeOf(journal.submit(key, confirmation))).toBe('access_revision_conflict');
});

// None of these answers can be relied on as a receipt. The last is well formed, but reports on
// access 9 where the intent was to replace 5.
test.each<[string, unknown, string]>([
  ['no envelope', 'oops', 'invalid_operation_data'],
  ['a failed envelope', { success: false }, 'invalid_operation_response'],
  [
    'another access',
    { success: true, data: { ...succeeded, result: { old_access_id: '9', new_access_id: '6' } } },
    'operation_identity_mismatch',
  ],
])('%s as answer leaves the outcome open', async (_case, answer, code) => {
  const { world, journal } = setUp();
  const { key } = await journal.prepare('replace_access', replace);
  world.answer = async () => answer;
  expect(await codeOf(journal.submit(key, confirmation))).toBe(code);
  expect((await journal.list())[0]!.state).toBe('sending');
});

test('an answer for a session that has ended changes nothing', async () => {
  const { world, journal } = setUp();
  const { key } = await journal.prepare('replace_access', replace);
  world.answer = async () => {
    // The session changes while the request is out, so even a receipt of success is dropped and
    // the intent stays as it was before the answer.
    world.scope.epoch += 1;
    return { success: true, data: succeeded };
  };
  expect(await codeOf(journal.submit(key, confirmation))).toBe('account_changed');
  expect((await journal.list())[0]!.state).toBe('sending');
  world.scope.canManage = false;
  expect(await codeOf(journal.list())).toBe('owner_required');
});

test('a journal that breaks one rule is not read and not overwritten', async () => {
  const { world, journal } = setUp();
  await journal.prepare('cancel_replacement', cancel);
  const record = JSON.parse(world.text!);
  const [intent] = record.intents;
  // Each record breaks one rule: the version, the owner, a key used twice, "accepted" without a
  // receipt, "sending" without the mark of having been sent, and a payload whose id has the wrong
  // form.
  const broken = [
    { ...record, version: 2 },
    { ...record, ownerId: '13' },
    { ...record, intents: [intent, intent] },
    { ...record, intents: [{ ...intent, state: 'accepted', hasBeenSent: true }] },
    { ...record, intents: [{ ...intent, state: 'sending' }] },
    { ...record, intents: [{ ...intent, payload: { operation_id: 'x' } }] },
  ];
  for (const text of [...broken.map((value) => JSON.stringify(value)), '{']) {
    world.text = text;
    expect(await codeOf(journal.prepare('replace_access', replace))).toBe('operation_journal_unreadable');
    // The text must survive unchanged: starting over with an empty journal would lose operations
    // that may be under way.
    expect(world.text).toBe(text);
  }
});

test('finished intents fill the journal until they are dismissed', async () => {
  const { world, journal } = setUp();
  const { key } = await journal.prepare('replace_access', replace);
  world.answer = async () => ({ success: true, data: succeeded });
  await journal.submit(key, confirmation);
  const record = JSON.parse(world.text!);
  // Every copy needs a key of its own, since a journal with a repeated key counts as unreadable.
  record.intents = Array.from({ length: 20 }, () => ({ ...record.intents[0], key: newOperationKey() }));
  world.text = JSON.stringify(record);
  // The limit is 20, finished intents included. Dismissing one leaves 19, and the same wish then
  // becomes a new intent, as finished replacements don't stand in its way.
  expect(await codeOf(journal.prepare('replace_access', replace))).toBe('operation_journal_full');
  await journal.dismissTerminal(record.intents[0].key);
  expect(await codeOf(journal.prepare('replace_access', replace))).toBe('done');
});

// An unlisted reason turns into a request for support, a missing one into null. Waiting times are
// held between 1 and 900 seconds, so 5000 becomes 900 and 0 becomes 1; the fraction 2.5 is dropped
// altogether.
test.each([
  [{ reason: 'else', retry_after_seconds: 5000 }, 'support_review_required', 900],
  [{ reason: 'cancelled', retry_after_seconds: 0 }, 'cancelled', 1],
  [{ retry_after_seconds: 2.5 }, null, null],
])('receipt %p', (more, reason, retry_after_seconds) => {
  expect(operationReceipt({ ...receipt, ...more })).toMatchObject({
    reason,
    retry_after_seconds,
    result: {},
  });
});

test('only listed requests leave the device, with their key', () => {
  const key = newOperationKey();
  expect(operationRequestConfig({ method: 'post', path: '/access-operations/lookup/', key })).toEqual({
    method: 'POST',
    path: '/access-operations/lookup/',
    body: {},
    headers: { 'Idempotency-Key': key },
    timeout: 25000,
  });
  // A key given for this path is left out of the request, because the header belongs to certain
  // paths only.
  expect(
    operationRequestConfig({ method: 'post', path: '/account-actions/reauth/start/', key }),
  ).not.toHaveProperty('headers');
  // Wrapped in a function because `toThrow` has to make the call itself to catch the error.
  const refused = (request: OperationRequest) => () => operationRequestConfig(request);
  expect(refused({ method: 'post', path: '/account/identities/unlink/' })).toThrow(
    'operation_key_unavailable',
  );
  // Refused are an id in capitals, a path that isn't listed, and one that begins like a listed
  // path but leads out of it through "..".
  for (const path of [`/access-operations/${INSTALLATION}/`, '/me/', '/account/identities/../me/']) {
    expect(refused({ method: 'get', path })).toThrow('invalid_operation_request');
  }
});

test('only known codes of the body say what became of an operation', () => {
  const failed = (data: unknown) => operationTransportError({ response: { data } }).code;
  expect(failed({ errorCode: 'operation_busy' })).toBe('operation_busy');
  // Only the spelling `errorCode` is read. Another spelling, an unlisted code or no response at
  // all leaves the outcome unknown, so the operation has to be recovered and isn't taken for
  // refused.
  expect(failed({ error_code: 'operation_busy' })).toBe('operation_outcome_unknown');
  expect(failed({ errorCode: 'else' })).toBe('operation_outcome_unknown');
  expect(operationTransportError(new Error('timeout')).code).toBe('operation_outcome_unknown');
});

test('the journal of a session lies in the keychain under its owner and installation', async () => {
  // Without a signed-in owner there is no scope. The token, the role and the stored user are put
  // in place before it is asked for again.
  expect(await accessOperationScope()).toBeNull();
  await storage.setAuthToken('t');
  await storage.setUserRole('owner');
  await saveOfflineSession({ user: { id: 12 } });
  const scope = (await accessOperationScope())!;
  const installationId = await getDeviceId();
  expect(scope).toEqual({ ownerId: '12', installationId, epoch: storage.getSessionEpoch(), canManage: true });

  const store = protectedOperationStorage(operationStoreKey);
  expect(await store.read(scope)).toBeNull();
  await store.write(scope, 'text');
  expect(await store.read(scope)).toBe('text');
  expect(simulated.secret(`com.corvath.vpn.access_operation_12_${installationId}`)).toBe('text');
  // A keychain that fails comes out under the journal's own code, not as the platform's error.
  simulated.keychain.controls.failNext('setGenericPassword', new Error('locked'));
  expect(await codeOf(store.write(scope, 'more'))).toBe('operation_storage_unavailable');
  // An owner id with a leading zero is refused, so "0123" can't get an entry beside the one of
  // "123".
  expect(() => operationStoreKey({ ...scope, ownerId: '0123' })).toThrow('operation_scope_invalid');
});
