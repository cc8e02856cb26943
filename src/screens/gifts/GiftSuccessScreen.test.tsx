/*
 * Drives the success screen through its waiting, given, ended and unreadable states, with the two
 * gift calls of `apiService` replaced by spies and the clock by fake timers. Each test queues
 * answers, opens the screen for order 7, and lets time pass to settle requests and fire timers.
 * What it then checks is the visible text, the number of reads, and what reached the simulated
 * clipboard and share sheet.
 */
import { onlineManager } from '@tanstack/react-query';
import { act, fireEvent, screen } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import type { GiftOrder } from '@/api/commerceRecords';
import type { ApiResult } from '@/api/result';
import * as alerts from '@/platform/alerts';
import { simulated } from '@/platform/testing';
import { account, renderScreen } from '../testScreen';
import { GiftSuccessScreen } from './GiftSuccessScreen';

const CODE = 'CRVT-ABCD-EFGH-JKLM-2345';
const OTHER_CODE = 'CRVT-2345-EFGH-JKLM-2345';
const LINK = `https://corvath.example/gift#token=${CODE}`;

/**
 * `over` is spread last, so a test can also take the code away by passing undefined.
 */
const gift = (over: Partial<GiftOrder> = {}): ApiResult<GiftOrder> => ({
  success: true,
  data: {
    id: '7',
    status: 'ready',
    days: 30,
    amountRub: 199,
    createdAt: '',
    purchasedAt: null,
    redeemedAt: null,
    code: CODE,
    ...over,
  },
});
const lost: ApiResult<GiftOrder> = { success: false, error: 'Network Error (/gifts/)' };

const read = jest.spyOn(apiService, 'getGiftOrder');
const rotate = jest.spyOn(apiService, 'rotateGiftOrder');
const open = () => renderScreen('GiftSuccess', GiftSuccessScreen, account(), { orderId: '7' });
/**
 * Advancing asynchronously also runs pending promises, so `pass(0)` is enough to bring an answer
 * that is already there onto the screen.
 */
const pass = (ms: number) => act(() => jest.advanceTimersByTimeAsync(ms));
const press = (name: string) => act(async () => fireEvent.press(screen.getByRole('button', { name })));

// The spies live as long as the module; resetting them keeps call counts and queued answers out of
// the next test.
beforeEach(() => {
  jest.useFakeTimers();
  read.mockReset();
  rotate.mockReset();
});
afterEach(() => jest.useRealTimers());

test('the payment is awaited for a minute, through failed answers, and then again if the user asks', async () => {
  read.mockResolvedValue(gift({ status: 'pending', code: undefined }));
  await open();
  await pass(0);
  screen.getByText('Preparing your gift');
  read.mockResolvedValueOnce(lost);
  // Three reads fit into these 13 seconds: the first, the lost one and one more, which shows that
  // a failure doesn't end the waiting.
  await pass(13_000);
  screen.getByText('Preparing your gift');
  expect(read).toHaveBeenCalledTimes(3);

  // 13 and 47 seconds make the full minute. The count taken afterwards must stand still for
  // another one.
  await pass(47_000);
  screen.getByText('Awaiting payment');
  const asked = read.mock.calls.length;
  await pass(60_000);
  expect(read).toHaveBeenCalledTimes(asked);

  await press('Retry');
  await pass(0);
  expect(read).toHaveBeenCalledTimes(asked + 1);
  read.mockResolvedValue(gift());
  await pass(6100);
  screen.getByText(CODE);
});

test('the code is copied with one tap, and shared with its link', async () => {
  read.mockResolvedValue(gift({ shareUrl: LINK, deepLink: 'zavoruzazu://gift' }));
  await open();
  await pass(0);
  await press('Copy');
  expect(simulated.world.copied).toBe(CODE);
  // The second tap comes after 1000 ms and doesn't prolong the confirmation: 1000 and 800 make the
  // 1800 ms counted from the first tap.
  await pass(1000);
  await press('Copied');
  await pass(800);
  screen.getByRole('button', { name: 'Copy' });

  await press('Share');
  const message = `I'm giving you 30 days of Corvath. Open: ${LINK}\nIf the app asks for a code: ${CODE}`;
  expect(simulated.world.shared).toEqual([{ title: 'Corvath gift', message }]);
});

test('a replaced link shows its new code, also when the answer gets lost', async () => {
  const alert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => undefined);
  const replace = async () => {
    await press('Issue a new link');
    // The mocked alert shows nothing, so its "Replace" button is taken from the third argument of
    // the latest call and pressed by hand.
    await act(async () => alert.mock.calls.at(-1)![2]!.find(({ text }) => text === 'Replace')!.onPress!());
    await pass(0);
  };
  read.mockResolvedValue(gift());
  await open();
  await pass(0);
  rotate.mockResolvedValue(lost);
  await replace();
  expect(alert).toHaveBeenLastCalledWith('Error', expect.any(String));
  screen.getByText(CODE);

  // The rotation still gets lost, but the next read brings another code. Three alerts in total are
  // two confirmations and the one error from before.
  read.mockResolvedValue(gift({ code: OTHER_CODE }));
  await replace();
  screen.getByText(OTHER_CODE);
  expect(alert).toHaveBeenCalledTimes(3);
  // Reads still answer with the other code here, so the code on the screen has to come from the
  // rotation itself.
  rotate.mockResolvedValue(gift());
  await replace();
  screen.getByText(CODE);
});

// `constructor` is a name that plain objects inherit, so a title looked up in one by status would
// find something there.
test.each([
  ['is canceled', gift({ status: 'canceled' }), 'Cancelled'],
  ['is refunded', gift({ status: 'refunded' }), 'Refunded'],
  ['has a new status', gift({ status: 'constructor' }), 'Could not load this gift'],
  ['cannot be read', lost, 'Could not load this gift'],
])('a gift that %s cannot be given', async (_name, answer, title) => {
  read.mockResolvedValue(answer);
  await open();
  await pass(20_000);
  screen.getByText(title);
  expect(screen.queryByText(CODE)).toBeNull();
  expect(read).toHaveBeenCalledTimes(1);
  read.mockResolvedValue(gift({ status: 'redeemed' }));
  await press('Retry');
  await pass(0);
  screen.getByText('Gift activated');
  expect(screen.queryByRole('button', { name: 'Copy' })).toBeNull();
});

test('without a network nothing is said about the payment', async () => {
  read.mockResolvedValue(gift());
  // The query is paused, not failed. After 61 seconds the minute is over too, and still the screen
  // must not speak of an awaited payment.
  onlineManager.setOnline(false);
  await open();
  await pass(61_000);
  screen.getByText('Could not load this gift');
  act(() => onlineManager.setOnline(true));
  await pass(0);
  screen.getByText(CODE);
});
