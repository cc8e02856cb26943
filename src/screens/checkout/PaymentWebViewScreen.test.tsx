import { act, fireEvent, screen } from '@testing-library/react-native';
import { Alert } from 'react-native';
import { apiService } from '@/api/apiService';
import { appEvents } from '@/core/events';
import { saveOfflineSession } from '@/core/offlineSession';
import { storage } from '@/core/storage';
import type { PaymentWebViewRouteParams } from '@/navigation/routes';
import { simulated } from '@/platform/testing';
import type { WebPageProps } from '@/platform/webView/types';
import { account, renderScreen } from '@/screens/testScreen';
import { PaymentWebViewScreen } from './PaymentWebViewScreen';

/**
 * The props of the latest render. Every render of the mock replaces them, so read `web` when it is
 * needed rather than keeping a callback from an earlier render.
 */
let web: WebPageProps;
jest.mock('@/platform/webView', () => ({
  WebPage(props: WebPageProps) {
    web = props;
    return null;
  },
}));

const PAGE = 'https://pay.yookassa.ru/pay/p1';
const RETURN = 'zavoruzazu://payment-return?payment_id=p1';
const BANK = 'bank100000000111://pay/p1';

/**
 * Read by the mocked request at the moment it is made, so a change here affects the next check and
 * not one already answered.
 */
let status: string;
const ask = jest.spyOn(apiService, 'getYooKassaPaymentStatus');
/**
 * Advancing inside `act` applies the state updates that timers and promises cause. `wait(0)` moves
 * no time on but still lets settled promises run their course.
 */
const wait = (ms: number) => act(() => jest.advanceTimersByTimeAsync(ms));

// `mockReset` also drops one-time answers that an earlier test left unused, and sets the call
// count back to zero, on which the exact counts below rely. The fake clock starts after the
// awaited writes, so that no timer of theirs waits for a test to advance it.
beforeEach(async () => {
  status = 'pending';
  ask.mockReset().mockImplementation(async () => ({ success: true, data: { status } }));
  await storage.setAuthToken('token');
  await saveOfflineSession({ user: { id: '1', name: 'Ann', email: null, telegramId: null } });
  jest.useFakeTimers();
});
afterEach(() => jest.useRealTimers());

/**
 * `params` is spread last, so an explicit `paymentKind: undefined` replaces 'extra_device' and
 * makes the payment one for a plan.
 */
function open(params: PaymentWebViewRouteParams = {}) {
  return renderScreen('PaymentWebView', PaymentWebViewScreen, account(), {
    paymentId: 'p1',
    confirmationUrl: PAGE,
    paymentKind: 'extra_device',
    ...params,
  });
}

test('a payment is found by itself, and the page gives way', async () => {
  const paid = jest.fn();
  const stop = appEvents.on('CorvathExtraDevicePaid', paid);
  const { route } = await open();
  expect(web.url).toBe(PAGE);
  // Each wait of 2600 ms covers one silent check: the first gets 'pending' and shows nothing, the
  // second gets 'succeeded' and closes the page. That makes the two requests counted at the end.
  await wait(2600);
  expect(screen.queryByText('Checking payment')).toBeNull();
  status = 'succeeded';
  await wait(2600);
  expect(paid).toHaveBeenCalledWith({ paymentId: 'p1' });
  expect(route()?.name).toBe('About');
  expect(ask).toHaveBeenCalledTimes(2);
  stop();
});

test('a payment that is found in the moment the user leaves is told of all the same', async () => {
  const { api } = simulated.keychain;
  // Bound before the spy is set, so the delayed version can still reach the real read without
  // calling itself.
  const read = api.getGenericPassword.bind(api);
  const reading = jest.spyOn(api, 'getGenericPassword').mockImplementation(async (options) => {
    // Holds back the handling of the success for a second. The answer comes within the first 2600
    // ms, `goBack` falls into the gap, and the next 2000 ms let the read finish with the page
    // already left.
    if (options?.service?.includes('pending-payment')) await new Promise((done) => setTimeout(done, 1000));
    return read(options);
  });
  const alert = jest.spyOn(Alert, 'alert').mockImplementation(() => undefined);
  const { goBack } = await open({ paymentKind: undefined });
  status = 'succeeded';
  await wait(2600);
  goBack();
  await wait(2000);
  expect(alert.mock.calls.map(([title]) => title)).toEqual([
    expect.stringMatching(/^Your previous payment went through/),
  ]);
  reading.mockRestore();
  alert.mockRestore();
});

test('whoever leaves the page has come back from the provider, and is told if the service knows only then', async () => {
  const { goBack } = await open();
  const returned = jest.fn();
  const stop = appEvents.on('YooKassaReturn', returned);
  // The return event carries the payment under `id`, unlike the paid event, which names it
  // `paymentId`.
  goBack();
  expect(returned).toHaveBeenCalledWith({ id: 'p1' });
  stop();
});

test('however the user comes back, it is one check; an open payment can be checked again', async () => {
  await open();
  act(() => {
    expect(web.shouldLoad(BANK)).toBe(false);
  });
  await wait(0);
  expect(simulated.world.openedLinks).toEqual([BANK]);
  // Coming to the front, the return event and the return address all arrive at once, along with an
  // event for another payment. They must end in a single visible check.
  act(() => {
    simulated.world.appState.set('background');
    simulated.world.appState.set('active');
    appEvents.emit('YooKassaReturn', { id: 'another' });
    appEvents.emit('YooKassaReturn', { id: 'p1' });
    expect(web.shouldLoad(RETURN)).toBe(false);
  });
  expect(screen.getByText('Checking payment')).toBeTruthy();
  await wait(4100);
  // One visible check asks three times while the answer stays 'pending', and is done within 4100
  // ms. A second check started by any of the signals would raise the count.
  expect(ask).toHaveBeenCalledTimes(3);
  expect(screen.getByText('Payment is still processing')).toBeTruthy();
  status = 'canceled';
  // The button at the top of the screen has the same title; the last match is the one in the
  // dialog.
  fireEvent.press(screen.getAllByText('Check payment').at(-1)!);
  await wait(0);
  expect(screen.getByText('Payment not completed')).toBeTruthy();
});

// The columns are the answer to the silent check, whether the user leaves before it, the number of
// requests and the final text. While pending, one silent request and three of the pressed check
// make 4; a declined answer settles the matter, so 1 is enough; after leaving, no further check
// follows.
test.each([
  ['an open payment', 'pending', false, 4, 'Payment is still processing'],
  ['a declined one', 'canceled', false, 1, 'Payment not completed'],
  ['a page that was left', 'pending', true, 1, null],
])('a press during a silent check gets its own, once: %s', async (_name, outcome, leaves, asked, text) => {
  // Replaced with the real resolver when the request is made, so `answer()` has an effect only
  // after the silent check has begun.
  let answer = () => {};
  ask.mockImplementationOnce(
    () => new Promise((done) => (answer = () => done({ success: true, data: { status: outcome } }))),
  );
  const { goBack } = await open();
  await wait(2600);
  fireEvent.press(screen.getByText('Check payment'));
  // The second press must not queue another check: the count of 4 leaves room for one.
  fireEvent.press(screen.getByText('Check payment'));
  expect(screen.getByText('Checking payment')).toBeTruthy();
  if (leaves) goBack();
  answer();
  await wait(4100);
  expect(ask).toHaveBeenCalledTimes(asked);
  if (text) expect(screen.getByText(text)).toBeTruthy();
});

test('a service that does not answer lets the user go on, and may still answer later', async () => {
  let answer = () => {};
  ask.mockReturnValueOnce(
    new Promise((done) => (answer = () => done({ success: true, data: { status: 'succeeded' } }))),
  );
  const { route } = await open();
  fireEvent.press(screen.getByText('Check payment'));
  // After 15 seconds without an answer the dialog stops showing the check and offers Close, which
  // it doesn't have while checking. The request itself is still open, and its late success must
  // still end the page.
  await wait(15_000);
  fireEvent.press(screen.getByText('Close'));
  expect(screen.queryByText('Checking payment')).toBeNull();
  answer();
  await wait(0);
  expect(route()?.name).toBe('About');
});

test.each([
  ['slot', 'extra_device' as const, ['Plans', 'About']],
  ['plan', undefined, ['PaySuccess', 'Plans', 'About']],
])('a paid page of a %s is gone also when another screen lies over it', async (_name, paymentKind, way) => {
  const { route, leaveFor, goBack } = await open({ paymentKind });
  // Opening the bank first makes the later return to the front a reason to check, even though
  // 'Plans' then covers the page.
  act(() => void web.shouldLoad(BANK));
  await wait(0);
  act(() => simulated.world.appState.set('background'));
  leaveFor('Plans');
  status = 'succeeded';
  act(() => simulated.world.appState.set('active'));
  await wait(0);
  // Walks back through the stack from the top. The payment page must not turn up at any step,
  // while 'Plans' stays, and a plan adds its result screen on top.
  for (const name of way) {
    expect(route()?.name).toBe(name);
    goBack();
  }
});

test.each([
  ['a page that fails to load', () => web.onError(PAGE)],
  ['a bank that nothing opens', () => void web.shouldLoad(BANK)],
])('%s ends the payment only when it is unpaid', async (_name, fail) => {
  // With no other app to take it, opening the bank's link fails, which the second row needs.
  simulated.world.foreignApps = false;
  const unanswered = await open();
  // Without an answer nobody knows whether the money went, so the failure must not be reported as
  // final. The same failure with 'pending' shows the error, and with 'succeeded' closes the page
  // as paid.
  ask.mockResolvedValueOnce({ success: false, error: 'Network Error' });
  act(fail);
  await wait(0);
  expect(screen.getByText('Payment is still processing')).toBeTruthy();
  unanswered.unmount();

  const first = await open();
  act(fail);
  await wait(0);
  expect(screen.getByText('Could not open YooKassa confirmation page.')).toBeTruthy();
  fireEvent.press(screen.getByText('Close'));
  expect(first.route()?.name).toBe('About');
  first.unmount();

  status = 'succeeded';
  const second = await open();
  act(fail);
  await wait(0);
  expect(second.route()?.name).toBe('About');
  expect(screen.queryByText('Could not open YooKassa confirmation page.')).toBeNull();
});

test('a page that breaks off during a silent check says so, and closing that leads back to the order', async () => {
  let answer = () => {};
  const noAnswer = { success: false, error: 'Network Error' } as const;
  ask.mockReturnValueOnce(new Promise((done) => (answer = () => done(noAnswer)))).mockResolvedValue(noAnswer);
  const { route } = await open();
  await wait(2600);
  // The page fails while the silent request is still open, so what is shown has to wait for that
  // request's result.
  act(() => web.onError(PAGE));
  answer();
  await wait(0);
  expect(screen.getByText('Payment is still processing')).toBeTruthy();
  fireEvent.press(screen.getByText('Close'));
  expect(route()?.name).toBe('About');
});

// Both rows have gone beyond the first page when the failure comes, by a bank's page or by its
// app. So an unpaid answer means "still processing" here, while a first page that fails at once
// gives the opening error.
test.each([
  ['whose last page breaks off', 'https://bank.example/3ds', 'https://bank.example/3ds'],
  ['whose first page is not there after the bank', BANK, PAGE],
])('a payment %s may have been made, and is found when the service knows', async (_name, next, lost) => {
  const { route } = await open();
  act(() => void web.shouldLoad(next));
  await wait(0);
  act(() => {
    simulated.world.appState.set('background');
    simulated.world.appState.set('active');
  });
  await wait(4100);
  act(() => web.onError(lost));
  await wait(0);
  expect(screen.getByText('Payment is still processing')).toBeTruthy();
  status = 'succeeded';
  await wait(2600);
  expect(route()?.name).toBe('About');
});

test('other links are stopped with one notice, and an untrusted page is never loaded', async () => {
  const { unmount } = await open();
  act(() => {
    expect(web.shouldLoad('https://bank.example/3ds')).toBe(true);
    expect(web.shouldLoad('http://shop.example/')).toBe(false);
  });
  // The notice is closed once; a second blocked link must then be stopped without bringing it
  // back.
  fireEvent.press(screen.getByText('Close'));
  act(() => void web.shouldLoad('intent://shop'));
  expect(screen.queryByText('An unsupported link was blocked.')).toBeNull();
  unmount();

  // The host merely begins like the provider's name and belongs to another domain. Such a page is
  // replaced by a blank one, and no request is made in the ten seconds that follow.
  await open({ confirmationUrl: 'https://yookassa.ru.example/' });
  expect(web.url).toBe('about:blank');
  await wait(10_000);
  expect(ask).not.toHaveBeenCalled();
  expect(screen.getByText(/untrusted payment page/)).toBeTruthy();
});

// This navigator has no 'GiftSuccess' route, so the result screen is left out and the page is
// removed all the same.
test('a paid page gives way also where the screen of its gift is missing', async () => {
  const { route } = await open({ paymentKind: 'gift', giftOrderId: '7' });
  status = 'succeeded';
  await wait(2600);
  expect(route()?.name).toBe('About');
});
