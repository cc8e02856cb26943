/*
 * Runs the offer hook on answers put straight into the query cache, under a fake clock that also
 * sets when an offer ends. Between tests the cache is emptied and the analytics mock cleared, so
 * that neither an old offer nor an old event counts in the next one.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { act, renderHook } from '@testing-library/react-native';
import type { ReactNode } from 'react';
import { TARIFFS_QUERY_KEY, queryClient } from '@/queries/queryClient';
import { analyticsService } from '@/telemetry/analyticsService';
import { formatOfferCountdown, useFirstMonthOffer } from './useFirstMonthOffer';

const inCache = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
);

const price = (rateId: number, amountRub: number) => ({ rateId, devices: 1, amountRub, oldAmountRub: 200 });

/**
 * The end is relative to the fake clock, so a negative number makes an offer that has already run
 * out, and null makes none. Rate 1 stands in the prices twice, and priceFor takes the last, 100.
 */
function answerWith(offerEndsInMs: number | null) {
  queryClient.setQueryData(TARIFFS_QUERY_KEY, {
    plans: [],
    currentPlan: null,
    firstMonthExperiment: { enabled: true, variant: 'treatment', bucket: 7 },
    firstMonthOffer: offerEndsInMs && {
      offerId: 'first',
      discountPercent: 50,
      expiresAt: new Date(Date.now() + offerEndsInMs).toISOString(),
      prices: [price(1, 120), price(1, 100)],
    },
  });
}

const trackNow = jest.spyOn(analyticsService, 'trackNow').mockImplementation(() => undefined);
const open = (enabled?: boolean) =>
  renderHook(() => useFirstMonthOffer('plans', enabled), { wrapper: inCache }).result;

beforeEach(() => {
  jest.useFakeTimers();
  trackNow.mockClear();
});
afterEach(() => {
  queryClient.clear();
  jest.useRealTimers();
});

test('counts down and ends by itself; the experiment learns of it once', () => {
  answerWith(2500);
  const state = open();
  expect(state.current).toMatchObject({ remainingMs: 2500 });
  expect(state.current?.priceFor(1)).toMatchObject({ amountRub: 100, oldAmountRub: 200 });
  expect(state.current?.priceFor(2)).toBeUndefined();
  // 2500 - 2000 leaves 500; the next second passes the end, and the hook gives null without a new
  // answer.
  act(() => jest.advanceTimersByTime(2000));
  expect(state.current?.remainingMs).toBe(500);
  act(() => jest.advanceTimersByTime(1000));
  expect(state.current).toBeNull();
  const seen = { surface: 'plans', variant: 'treatment', bucket: 7, offer_shown: true };
  expect(trackNow.mock.calls).toEqual([['first_month_offer_exposure', seen]]);
});

test('an offer that comes late is not taken for a running one', () => {
  answerWith(null);
  const state = open();
  act(() => jest.advanceTimersByTime(3_600_000));
  act(() => answerWith(-1000));
  expect(state.current).toBeNull();
});

test('where it is not wanted nobody has seen it', () => {
  answerWith(5000);
  // Offer and experiment are both in the cache, but the disabled hook treats them as absent.
  expect(open(false).current).toBeNull();
  expect(trackNow).not.toHaveBeenCalled();
});

// 90,061 seconds are 25 hours, 1 minute and 1 second: hours don't roll over into days. Part
// seconds are dropped, and negative time is written as zero.
test.each([
  [90_061_000, '25:01:01'],
  [999, '00:00:00'],
  [-5000, '00:00:00'],
])('%d ms are written %s', (ms, text) => expect(formatOfferCountdown(ms)).toBe(text));
