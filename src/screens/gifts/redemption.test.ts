/*
 * Runs the redemption of a gift against a simulated backend, from the opened link or kept code to
 * the added days or the message. Most cases start with openGift, which signs in, puts one gift
 * into the backend and waits for its preview; they then change the gift or make a request fail
 * before they activate it. The storage and the mocked exits are shared by the tests, so the
 * pending code and the recorded calls are cleared before each one.
 */
import type { Gift } from '../../../backend/commerceState';
import { apiService } from '@/api/apiService';
import { backendForTests, signInAsOwner } from '@/api/testBackend';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import { until } from '@/tools/testUntil';
import { createRedemption } from './redemption';

const backend = backendForTests();
const CODE = 'CRVT-ABCD-EFGH-JKLM-2345';
const OTHER_CODE = 'CRVT-2345-EFGH-JKLM-2345';

const exits = { openAccountAccess: jest.fn(), refreshAccount: jest.fn(async () => undefined) };
const OWNER = { userRole: 'owner', isGuestMode: false } as const;

const pending = () => storage.getString(APP_STORAGE_KEYS.pendingGiftCode);
const keep = (token: string) => storage.setString(APP_STORAGE_KEYS.pendingGiftCode, token);

/** An owner at the screen, with a gift that somebody else has paid for. */
async function openGift(over: Partial<Gift> = {}, token = CODE) {
  // The random address gives each call its own account, also where one test opens several gifts in
  // a row.
  await signInAsOwner(`${Math.random()}@example.org`);
  const gift = { code: CODE, accountId: 'ann', status: 'ready', days: 30, title: 'A month', ...over } as Gift;
  backend.state.commerce.gifts.clear();
  // The backend holds this very object, so a test can change the status or owner after the preview
  // and can read what the redemption did to it.
  backend.state.commerce.gifts.set('1', gift);
  const redemption = createRedemption(exits);
  // Waiting matters: activate returns at once while there is no preview. An empty token makes open
  // fall back to the pending code.
  await redemption.open(token);
  return { redemption, gift, shown: redemption.state.get };
}

const asked = (path: string) => backend.state.requests.filter((one) => one.path.endsWith(path)).length;

beforeEach(async () => {
  jest.clearAllMocks();
  await storage.remove(APP_STORAGE_KEYS.pendingGiftCode);
});

test('a half-typed code is there again at the next visit, until it is cleared or another account signs in', async () => {
  // Each call stands for a new visit, because a redemption reads the unfinished text only when it
  // is created.
  const next = () => createRedemption(exits);
  next().enter('CRVT-2222-33');
  expect(next().state.get().text).toBe('CRVT-2222-33');
  next().clear();
  expect(next().state.get().text).toBe('CRVT-');
  next().enter('CRVT-2222-33');
  await storage.invalidateSession();
  expect(next().state.get().text).toBe('CRVT-');
});

test('a link shows at once what it is worth, and the gift becomes the account’s', async () => {
  await keep(CODE);
  const { redemption, gift, shown } = await openGift();
  expect(shown()).toMatchObject({ text: CODE, preview: { days: 30, title: 'A month' } });
  // The first call sets isRedeeming before it waits for anything, so the second returns early and
  // a single request goes out.
  await Promise.all([redemption.activate(OWNER), redemption.activate(OWNER)]);
  expect(shown()).toMatchObject({ daysAdded: 30, preview: null, messageKey: null, isRedeeming: false });
  expect(gift.status).toBe('redeemed');
  expect(asked('/gifts/redeem/')).toBe(1);
  expect(exits.refreshAccount).toHaveBeenCalledTimes(1);
  expect(await pending()).toBeNull();
});

// Whether redeemGift ends with gift_already_redeemed or with no answer, it compares the account
// with what was read before the request. Access that lasts longer without a new purchase counts as
// the 30 days of the gift.
test.each([
  ['one answer', 1],
  ['the answers of both origins', 2],
])('a redemption that loses %s is still a success', async (_name, times) => {
  const { redemption, shown } = await openGift();
  backend.failNext({ path: '/gifts/redeem/', loseAnswer: true, times });
  await redemption.activate(OWNER);
  expect(shown()).toMatchObject({ daysAdded: 30, messageKey: null });
});

test('a redemption that nobody could find out about is found out about later, also after a restart', async () => {
  // Taken before the spy is set, so that lose can still let one read through to the real method.
  const { getMobileMe } = apiService;
  const read = jest.spyOn(apiService, 'getMobileMe');
  const lose = async () => {
    const { redemption, shown } = await openGift();
    backend.failNext({ path: '/gifts/redeem/', loseAnswer: true, times: 2 });
    // The first read is the one before the request; without it no attempt would be kept. The
    // second, after the lost answers, fails, so the outcome stays unknown, and both the attempt
    // and the pending code remain stored.
    read.mockImplementationOnce(() => getMobileMe()).mockResolvedValueOnce({ success: false });
    await redemption.activate(OWNER);
    expect(shown()).toMatchObject({ daysAdded: null, messageKey: 'gifts.errors.generic' });
    expect(await pending()).toBe(CODE);
    return redemption;
  };
  const redemption = await lose();
  await redemption.activate(OWNER);
  expect(redemption.state.get()).toMatchObject({ daysAdded: 30, messageKey: null });

  const hurried = await lose();
  // A 429 says nothing about the earlier request, so the account is compared again instead of the
  // refusal being taken as final.
  backend.failNext({ path: '/gifts/redeem/', status: 429, times: 1 });
  await hurried.activate(OWNER);
  expect(hurried.state.get()).toMatchObject({ daysAdded: 30, messageKey: null });

  await lose();
  const restarted = createRedemption(exits);
  // Without a token the pending code is previewed. The backend calls it redeemed already, and the
  // stored attempt then shows that this account got the days.
  await restarted.open(undefined);
  expect(restarted.state.get()).toMatchObject({ daysAdded: 30, isPreviewing: false });
  expect(await pending()).toBeNull();
});

test('whoever signs in at that moment does not take the gift of the former account', async () => {
  const { redemption, gift, shown } = await openGift();
  const write = storage.setString.bind(storage);
  const writing = jest.spyOn(storage, 'setString').mockImplementation(async (key, value) => {
    // The session ends just after the attempt has been written, between the two session checks of
    // redeemGift. Without the second check the request would still go out, for whoever is signed
    // in by then.
    await write(key, value);
    if (key === APP_STORAGE_KEYS.giftRedemption) storage.invalidateSession();
  });
  await redemption.activate(OWNER);
  writing.mockRestore();
  expect(gift.status).toBe('ready');
  expect(shown().daysAdded).toBeNull();
});

test('a gift that somebody else redeemed first is told as such', async () => {
  const { redemption, gift, shown } = await openGift();
  // Changed only after the preview, as activate needs one. The access ends when it did before, so
  // 0 days were added and the refusal stands.
  gift.status = 'redeemed';
  await redemption.activate(OWNER);
  expect(shown()).toMatchObject({ daysAdded: null, messageKey: 'gifts.errors.gift_already_redeemed' });
});

test('nor do days that were bought meanwhile pass for those of the gift', async () => {
  const { redemption, gift, shown } = await openGift();
  backend.failNext({ path: '/gifts/redeem/', status: 503 });
  await redemption.activate(OWNER);
  // The attempt from the failed request is still stored, with the payments known at that time.
  // This payment has an id that is not among them, so the longer access is not put down to the
  // gift.
  const { data } = await apiService.createYooKassaPayment({ tariff_id: 'month', amount_rub: 399 }, 'a month');
  await backend.pay(data!.payment_id!);
  gift.status = 'redeemed';
  await redemption.activate(OWNER);
  expect(shown()).toMatchObject({ daysAdded: null, messageKey: 'gifts.errors.gift_already_redeemed' });
});

test('one’s own gift is refused and not offered again', async () => {
  const { redemption, gift, shown } = await openGift();
  // A map keeps the order of insertion, so the last key is the account that openGift has just
  // signed in.
  gift.accountId = [...backend.state.accounts.keys()].at(-1)!;
  await redemption.activate(OWNER);
  expect(shown().messageKey).toBe('gifts.errors.self_redeem_not_allowed');
  expect(await pending()).toBeNull();
});

test.each([
  ['guest', 'save', null],
  ['child', 'login', 'gifts.errors.invited_account_not_allowed'],
] as const)(
  'a %s is sent to an account of their own, and the code waits',
  async (userRole, intent, messageKey) => {
    const { redemption, shown } = await openGift();
    // The code is kept before the role is looked at. That is why it waits here although openGift
    // stored nothing, and why no request is sent.
    await redemption.activate({ ...OWNER, userRole });
    expect(exits.openAccountAccess).toHaveBeenCalledWith(intent);
    expect(shown()).toMatchObject({ messageKey, isRedeeming: false, preview: { days: 30 } });
    expect(asked('/gifts/redeem/')).toBe(0);
    expect(await pending()).toBe(CODE);
  },
);

// The empty token makes open use the kept code. Of the three refusals only gift_not_paid is
// missing from FINAL_CODES, since a payment may still arrive.
test.each([
  ['pending', 'gifts.errors.gift_not_paid', CODE],
  ['redeemed', 'gifts.errors.gift_already_redeemed', null],
  ['canceled', 'gifts.errors.gift_unavailable', null],
] as const)('a code whose gift is %s waits only while it may still be of use', async (status, key, kept) => {
  await keep(CODE);
  const { shown } = await openGift({ status }, '');
  expect(shown()).toMatchObject({ text: CODE, preview: null, messageKey: key });
  expect(await pending()).toBe(kept);
});

test('what came by another link meanwhile stays', async () => {
  await keep(OTHER_CODE);
  // The refused code is compared with the pending one before anything is removed, and here they
  // differ.
  const { shown } = await openGift({ status: 'redeemed' });
  expect(shown().messageKey).toBe('gifts.errors.gift_already_redeemed');
  expect(await pending()).toBe(OTHER_CODE);
});

test('a link shows its code even if the store fails; half a code is not kept', async () => {
  await keep('CRVT-ABCD');
  const { redemption, shown } = await openGift({}, '');
  expect(shown().text).toBe('CRVT-ABCD');
  expect(await pending()).toBeNull();
  // Only the lookup of the pending code fails; open treats that as none and goes on with the token
  // it was given.
  simulated.keyValue.controls.failNext('getItem');
  await redemption.open(CODE);
  expect(shown().preview).toMatchObject({ days: 30 });
});

test('an answer about a code that has been changed since is dropped', async () => {
  const { redemption, shown } = await openGift();
  const answer = backend.holdNextAnswer({ path: '/gifts/preview/' });
  redemption.check();
  // Typing does not end the running preview, but the text no longer matches the code that was
  // asked about. The late answer may therefore only reset isPreviewing and must leave this message
  // alone.
  redemption.enter('crvt-abcd-o');
  answer();
  await until(() => !shown().isPreviewing);
  expect(shown()).toMatchObject({ preview: null, messageKey: 'gifts.ambiguousCharacters' });
  redemption.enter('abcd');
  redemption.check();
  expect(shown().messageKey).toBe('gifts.codeIncomplete');
});
