/*
 * Checks with fake timers how long a navigation is held for a navigator that isn't ready, and that
 * a widget link needs a `Main` route.
 */
import { navigateRoot, rootNavigationRef, showWidgetConnectScreen } from './navigate';

const dispatch = jest.spyOn(rootNavigationRef, 'dispatch');
const isReady = jest.spyOn(rootNavigationRef, 'isReady');

beforeEach(() => {
  jest.useFakeTimers();
  dispatch.mockReset();
  isReady.mockReturnValue(true);
});
afterEach(() => jest.useRealTimers());

test('a navigation waits for the navigator, but not for ever', () => {
  isReady.mockReturnValue(false);
  navigateRoot('Locations');
  // Tests run every 250 ms, 40 times after the first: the one at 9750 fails, the last at 10,000
  // succeeds.
  jest.advanceTimersByTime(9900);
  isReady.mockReturnValue(true);
  jest.advanceTimersByTime(100);
  expect(dispatch).toHaveBeenCalledTimes(1);

  isReady.mockReturnValue(false);
  navigateRoot('Locations');
  // The last test fails here, so no timer is left to act later.
  jest.advanceTimersByTime(10_000);
  isReady.mockReturnValue(true);
  jest.advanceTimersByTime(10_000);
  expect(dispatch).toHaveBeenCalledTimes(1);
});

test('a widget link brings no tab forward where there is none', () => {
  jest.spyOn(rootNavigationRef, 'getRootState').mockReturnValue({ routeNames: ['Welcome'] } as never);
  showWidgetConnectScreen();
  expect(dispatch).not.toHaveBeenCalled();
});
