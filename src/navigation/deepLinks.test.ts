/*
 * Sends links through the two entry points, one for links in messages and one for links from the
 * system, and checks which route opens, which event goes out and which sign-in call is made.
 * Navigation is caught at dispatch and collected in a list, events in another, and alerts are
 * mocked so that their buttons can be pressed by hand. The sign-in tests also steer the clock and
 * the stored values, because repeated links, recent requests and an existing account change the
 * outcome.
 */
import { apiService } from '@/api/apiService';
import { appEvents, type AppEvents } from '@/core/events';
import { noteSignInRequest } from '@/core/signInRequest';
import { storage } from '@/core/storage';
import * as alerts from '@/platform/alerts';
import { simulated } from '@/platform/testing';
import { SessionChanged } from '@/session/accountChange';
import { until } from '@/tools/testUntil';
import { handleDeepLink, handlePushDeepLink } from './deepLinks';
import { rootNavigationRef } from './navigate';

// isAlertOpen returns undefined unless a test sets it, which counts as no open alert.
jest.mock('@/platform/alerts', () => ({ showAlert: jest.fn(), isAlertOpen: jest.fn() }));

const session = {
  linkTelegramAccount: jest.fn(async () => true),
  signInWithBackendSession: jest.fn(async () => undefined),
};

/** The route and parameters of every navigation, with the tab of `Main` in place of its name. */
let opened: unknown[] = [];
let events: unknown[] = [];
/**
 * Unsubscribers of the listeners that beforeEach adds; without calling them, each further test
 * would record an event several times.
 */
const stops: (() => void)[] = [];

beforeEach(() => {
  opened = [];
  events = [];
  session.signInWithBackendSession.mockClear();
  jest.spyOn(rootNavigationRef, 'isReady').mockReturnValue(true);
  jest.spyOn(rootNavigationRef, 'getRootState').mockReturnValue({ routeNames: ['Main'] } as never);
  jest.spyOn(rootNavigationRef, 'dispatch').mockImplementation((action) => {
    // Only the payload of the action matters here. Main gives way to its nested screen, a route
    // with parameters becomes a pair, and one without them stays a plain name.
    const { name, params } = (action as { payload: { name: string; params?: { screen?: string } } }).payload;
    opened.push(name === 'Main' ? params?.screen : params ? [name, params] : name);
  });
  for (const name of ['ZavoruzAzuDeepLink', 'YooKassaReturn'] as (keyof AppEvents)[]) {
    stops.push(appEvents.on(name, (payload) => events.push(payload)));
  }
});
afterEach(() => {
  jest.restoreAllMocks();
  // splice(0) empties the shared array while handing over its contents, so no listener is stopped
  // twice.
  for (const stop of stops.splice(0)) stop();
});

/**
 * Put after the host, this is not a valid port, so the link is malformed. Rows that use it expect
 * a fallback: Plans without its context, the annual offer, or Support in place of SupportChat.
 */
const BROKEN = ':not-a-port';

// Several rows fix details of reading parameters. Empty values are dropped, so
// "ticketId=&ticket_id=7" gives ticket 7, and a plus sign in a gift token is read as a space.
// Where both spellings have a value, offerId wins over offer_id, but plan_id wins over planId and
// checkout_session_id over checkoutSessionId.
test.each<[string, unknown[]]>([
  ['home', ['Home']],
  ['homestead', ['Home']],
  ['locations', ['Locations']],
  ['plans?context=push&source=', [['Plans', { context: 'push' }]]],
  [`plans${BROKEN}`, ['Plans']],
  ['gift?token=A%20B+C', [['GiftRedeem', { token: 'A B C' }]]],
  ['gift?token=', ['GiftRedeem']],
  ['offer', ['GrowthOffer']],
  ['offer?offerId=new&offer_id=old', [['GrowthOffer', { offerId: 'new' }]]],
  [`offer${BROKEN}`, [['GrowthOffer', { offerId: 'annual' }]]],
  ['checkout?plan_id=year&planId=month', [['Checkout', { planId: 'year' }]]],
  ['checkout?checkoutSessionId=a&checkout_session_id=b', [['Checkout', { checkoutSessionId: 'b' }]]],
  ['support?ticketId=&ticket_id=7', [['SupportChat', { ticketId: '7' }]]],
  ['support', ['SupportChat']],
  [`support${BROKEN}`, ['Support']],
  ['save-access', ['SaveAccess']],
])('the link "%s" opens %j', (link, expected) => {
  expect(handlePushDeepLink(`zavoruzazu://${link}`)).toBe(true);
  expect(opened).toEqual(expected);
});

// Connecting brings the home tab up and also emits an event, while disconnecting and a payment
// return only emit. A malformed connect link still connects, without a location.
test.each<[string, unknown[], unknown[]]>([
  ['connect?location=loc_1', ['Home'], [{ action: 'connect', locationId: 'loc_1' }]],
  ['widget-connect?location=auto', ['Home'], [{ action: 'connect', locationId: 'auto' }]],
  [`connect${BROKEN}`, ['Home'], [{ action: 'connect' }]],
  ['disconnect', [], [{ action: 'disconnect' }]],
  ['payment-return?payment_id=p1', [], [{ id: 'p1' }]],
])('the link "%s" acts', (link, screens, expected) => {
  expect(handlePushDeepLink(`zavoruzazu://${link}`)).toBe(true);
  expect(opened).toEqual(screens);
  expect(events).toEqual(expected);
});

// Links that sign in or pair a device are refused when they come with a message, in the
// application's scheme and as a web address alike, and so is an unknown path.
test.each(['email-auth?token=t', 'auth?token=t', 'tv-pair?challenge=1', 'elsewhere'])(
  'a message cannot follow "%s"',
  (link) => {
    expect(handlePushDeepLink(`zavoruzazu://${link}`)).toBe(false);
    expect(handlePushDeepLink(`https://corvath.example/${link}`)).toBe(false);
    expect([...opened, ...events]).toEqual([]);
  },
);

test('only a named location of a link from the system is kept for the home tab', async () => {
  const stored = () => simulated.keyValue.entries.get('@corvath:deep_link_connect_location_id');
  handlePushDeepLink('zavoruzazu://connect?location=loc_push');
  handleDeepLink('zavoruzazu://connect?location=auto', session);
  handleDeepLink('zavoruzazu://connect', session);
  // Lets a storage write that was begun by the links above land before the absence of the key is
  // checked.
  await Promise.resolve();
  expect(stored()).toBeUndefined();
  handleDeepLink('zavoruzazu://connect?location=loc_1', session);
  await Promise.resolve();
  expect(stored()).toBe('loc_1');
});

// The third delivery comes 2500 ms after the first but only 500 ms after the second, and it
// counts: an ignored repeat does not prolong the wait.
test('one tap that is delivered twice counts once', () => {
  const now = jest.spyOn(Date, 'now').mockReturnValue(1_000_000);
  handleDeepLink('zavoruzazu://disconnect', session);
  now.mockReturnValue(1_002_000);
  handleDeepLink('zavoruzazu://disconnect', session);
  expect(events).toHaveLength(1);
  now.mockReturnValue(1_002_500);
  handleDeepLink('zavoruzazu://disconnect', session);
  expect(events).toHaveLength(2);
});

test('a link that nobody asked for here replaces an account, be it a guest, only after a question', async () => {
  const { showAlert } = jest.mocked(alerts);
  showAlert.mockClear();
  // The stored token stands for an account that would be replaced, and the stored draft is why the
  // question warns about the unsent message.
  await storage.setAuthToken('token');
  await storage.setString('@corvath:support_draft', 'It says "blocked" since');
  session.linkTelegramAccount.mockClear();
  const open = async (token: string) => {
    handleDeepLink(`zavoruzazu://auth?token=${token}-1234`, session);
    // setImmediate runs after the pending promise callbacks, so the handler's asynchronous steps
    // can go on before the assertions.
    await new Promise(setImmediate);
  };
  await open('from-a-web-page');
  expect(session.linkTelegramAccount).not.toHaveBeenCalled();
  expect(showAlert.mock.calls[0]![0]).toBe('Sign in to another account?');
  expect(showAlert.mock.calls[0]![1]).toContain('Your unsent message to support will be deleted.');

  // Somebody goes back to the message with the link, and opens it again.
  const later = jest.spyOn(Date, 'now').mockReturnValue(Date.now() + 5000);
  // With the first question still open, the same link must not put a second one on top of it. The
  // clock was moved five seconds on so that the link isn't dropped as a repeated tap.
  jest.mocked(alerts.isAlertOpen).mockReturnValueOnce(true);
  await open('from-a-web-page');
  expect(showAlert).toHaveBeenCalledTimes(1);
  later.mockRestore();
  // The second button of the question confirms; until it is pressed no account is linked.
  showAlert.mock.calls[0]![2]![1]!.onPress!();
  expect(session.linkTelegramAccount).toHaveBeenCalledTimes(1);

  // A sign-in request noted just before the link replaces the question: the account is linked
  // straight away.
  noteSignInRequest();
  await open('from-the-bot');
  expect(session.linkTelegramAccount).toHaveBeenCalledTimes(2);

  const questions = showAlert.mock.calls.length;
  // The noted request is gone and ten seconds have passed, so a fresh token would raise the
  // question. This one was used successfully, and nothing is asked.
  await storage.remove('@corvath:sign_in_requested_at');
  jest.spyOn(Date, 'now').mockReturnValue(Date.now() + 10_000);
  await open('from-the-bot');
  expect(showAlert).toHaveBeenCalledTimes(questions);

  session.linkTelegramAccount.mockResolvedValueOnce(false);
  noteSignInRequest();
  await open('from-yesterday');
  // One call is left from the question at the start, so a second one means that the refused link
  // has been reported.
  await until(() => showAlert.mock.calls.length > 1);
  expect(showAlert.mock.lastCall).toEqual([expect.stringMatching(/link no longer/)]);
  await storage.clearAll();
});

// Both sign-in paths get the same error, the email link from signInWithBackendSession and the
// other from linkTelegramAccount. An ordinary failure therefore alerts twice, while SessionChanged
// stays silent on both.
test.each([
  ['a failure of this device', new Error('no service'), [["Couldn't sign in. Please try again."]]],
  ['another sign-in', new SessionChanged(), []],
])('a sign-in by link that ends with %s tells so where it matters', async (_how, error, alerted) => {
  await storage.clearAll();
  const { showAlert } = jest.mocked(alerts);
  showAlert.mockClear();
  jest.spyOn(Date, 'now').mockReturnValue(Date.now() + 100_000);
  jest.spyOn(apiService, 'authEmailComplete').mockResolvedValue({ success: true, data: {} } as never);
  session.signInWithBackendSession.mockRejectedValueOnce(error);
  handleDeepLink(`zavoruzazu://email-auth?token=${error.message}`, session);
  await new Promise(setImmediate);
  session.linkTelegramAccount.mockRejectedValueOnce(error);
  handleDeepLink(`zavoruzazu://auth?token=${error.message}`, session);
  await new Promise(setImmediate);
  expect(showAlert.mock.calls).toEqual([...alerted, ...alerted]);
});

test('a sign-in token is used once, unless it failed', async () => {
  const authEmailComplete = jest.spyOn(apiService, 'authEmailComplete');
  let time = 2_000_000;
  // Each reading of the clock is ten seconds later than the last, so opening the same link again
  // isn't taken for one tap delivered twice.
  jest.spyOn(Date, 'now').mockImplementation(() => (time += 10_000));
  const open = async () => {
    handleDeepLink('zavoruzazu://email-auth?token=once', session);
    await new Promise(setImmediate);
  };
  authEmailComplete.mockResolvedValueOnce({ success: false });
  await open();
  expect(session.signInWithBackendSession).not.toHaveBeenCalled();

  const data = { accessToken: 'a', user: { id: 1 }, subscription: {}, refresh_token: 'r' };
  authEmailComplete.mockResolvedValue({ success: true, data } as never);
  // Not awaited, so the next call arrives while this one is under way, and the third comes after
  // the success. Together they add one request to the failed one, which makes two.
  void open();
  await open();
  await open();
  expect(authEmailComplete).toHaveBeenCalledTimes(2);
  // The response has no role, hence undefined, and its refresh_token is passed on as refreshToken.
  expect(session.signInWithBackendSession.mock.calls).toEqual([
    ['a', { id: 1 }, {}, { guestMode: false, role: undefined, refreshToken: 'r' }],
  ]);
});
