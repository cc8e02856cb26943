/*
 * Runs account deletion and identity unlinking through the service against a test backend. Each
 * test signs in first; after that the backend answers by its own rules, or failNext supplies the
 * answer for one path. The unlink test follows a chain in which the inventory's revision, the
 * challenge id and the proof each feed a later request.
 */
import { apiService as service } from '@/api/apiService';
import { signInAsOwner, backendForTests } from '@/api/testBackend';

const backend = backendForTests();
const { failNext } = backend;

test('account deletion needs whole days, and a receipt once confirmed', async () => {
  await signInAsOwner();
  expect((await service.accountDeletion(true)).data?.request?.receipt).toMatch(/^[0-9a-f]{32}$/);
  // Half a day isn't a safe integer, so 30.5 spoils an answer that otherwise reports success.
  failNext({ path: '/account/deletion/', body: { success: true, data: { target_days: 30.5 } } });
  expect(await service.accountDeletion()).toEqual({ success: false });
  // Thirty whole days would do for a plain status read; with confirm set, the missing receipt
  // makes it a failure.
  failNext({ path: '/account/deletion/', body: { success: true, data: { target_days: 30 } } });
  expect(await service.accountDeletion(true)).toEqual({ success: false });
});

test('an identity is unlinked under a key that can be asked about', async () => {
  const { user } = await signInAsOwner('identity@corvath.example');
  backend.state.accounts.get(String(user.id))!.telegramId = '5005';
  const post = (path: string, body: object, key?: string) =>
    service.accessOperationRequest({ method: 'post', path, body, key });
  const inventory = await service.accessOperationRequest({ method: 'get', path: '/account/identities/' });
  const payload = {
    identity_id: 'telegram',
    expected_revision: (inventory.data as { revision: string }).revision,
  };
  const key = 'access:11111111-1111-4111-8111-111111111111';
  // The refused attempt carries the same key as the successful one below, so a refusal must not
  // use the key up.
  await expect(post('/account/identities/unlink/', { payload }, key)).rejects.toMatchObject({
    code: 'reauth_required',
  });
  const start = await post('/account-actions/reauth/start/', { action: 'unlink_identity', payload });
  const { challenge_id } = start.data as { challenge_id: string };
  const proof = await post('/account-actions/reauth/verify/', { challenge_id, code: '424242' });
  const receipt = await post('/account/identities/unlink/', { payload, ...(proof.data as object) }, key);
  expect(receipt.data).toMatchObject({ status: 'succeeded', unlinked_identity_id: 'telegram' });
  expect(await post('/account/identities/operations/lookup/', {}, key)).toEqual(receipt);
});
