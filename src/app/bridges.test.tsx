/*
 * Mounts the bridges and the link handler on a simulated phone and checks what they start beside
 * the interface: syncing the tunnel and the account, feeding the widget, following links and
 * asking after open payments. The session comes from inSession or renderOpenPayments where one is
 * needed. Time is fake and moved by hand, and the results are mostly counts of calls on spies.
 * Some state lives in modules and outlasts an unmount, which is why two of the tests mount twice.
 */
import { act, render } from '@testing-library/react-native';
import { simulated } from '@/platform/testing';
import type { AuthContextValue } from '@/session/types';
import { AuthContext } from '@/session/useAuth';
import { ThemeProvider, useTheme } from '@/ui/theme';
import { vpnMachine } from '@/vpn/vpnMachine';
import * as widget from '@/vpn/widget';
import * as paymentStatus from '@/commerce/paymentStatus';
import { appEvents } from '@/core/events';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { allowVpn, place } from '@/core/testing';
import { OpenPaymentsBridge, VpnNativeBridge, WidgetThemeBridge, WidgetVpnBridge } from './bridges';
import * as deepLinks from '@/navigation/deepLinks';
import { rootNavigationRef } from '@/navigation/navigate';
import { DeepLinkHandler } from './DeepLinkHandler';

/**
 * One function for the whole file: VpnNativeBridge has it among its effect's dependencies, so a
 * new one on each render would start that effect anew.
 */
const refreshSubscription = jest.fn(async () => undefined);
const inSession = (isAuthenticated: boolean, child: React.ReactNode) => (
  <AuthContext.Provider value={{ isAuthenticated, refreshSubscription } as unknown as AuthContextValue}>
    {child}
  </AuthContext.Provider>
);

// The fake clock drives Date.now too, so the period between returns is measured in the same time
// that the tests advance.
beforeEach(() => jest.useFakeTimers());
afterEach(() => {
  jest.useRealTimers();
  jest.restoreAllMocks();
});

test('a return to the front brings the connection and the account up to date, at most every five seconds', async () => {
  // Until the tunnel has answered, it is asked without a return too.
  await vpnMachine.syncWithNativeTunnelState();
  const sync = jest.spyOn(vpnMachine, 'syncWithNativeTunnelState').mockResolvedValue(undefined);
  const comeBackAfter = async (ms: number) => {
    simulated.world.appState.set('background');
    await act(() => jest.advanceTimersByTimeAsync(ms));
    simulated.world.appState.set('active');
    await act(() => jest.advanceTimersByTimeAsync(0));
  };
  const { rerender, unmount } = render(inSession(true, <VpnNativeBridge />));
  // The tunnel is asked at once, not when the start is over.
  expect(sync).toHaveBeenCalledTimes(1);
  await comeBackAfter(0);
  await comeBackAfter(4000);
  // The return at 0 ms refreshes the subscription; the one at 4000 ms falls within
  // RETURN_PERIOD_MS of it and is dropped, so that count stays at 1.
  expect([sync.mock.calls.length, refreshSubscription.mock.calls.length]).toEqual([3, 1]);
  rerender(inSession(false, <VpnNativeBridge />));
  // Now 6000 ms after the return that counted, the period is over: the tunnel is asked again, but
  // nobody is signed in, so nothing is refreshed.
  await comeBackAfter(2000);
  expect([sync.mock.calls.length, refreshSubscription.mock.calls.length]).toEqual([4, 1]);
  unmount();
  await comeBackAfter(60_000);
  expect(sync).toHaveBeenCalledTimes(4);
});

test('what follows the tunnel goes on without a window, and has no double with the next one', async () => {
  const { background, vpn, world } = simulated;
  await allowVpn();
  await storage.setString(APP_STORAGE_KEYS.locationsCache, JSON.stringify([place('berlin', 'DE')]));
  const told = jest.spyOn(vpnMachine, 'notifyNativeVpnStatus');
  const bridges = (
    <>
      <VpnNativeBridge />
      <WidgetVpnBridge />
    </>
  );
  // Unmounted at once, so what the widget learns below has to come from what startOngoing keeps
  // running.
  render(inSession(true, bridges)).unmount();
  world.appState.set('background');
  vpn.startFromOutside('vless://running');
  await jest.advanceTimersByTimeAsync(1000);
  expect(background.widget().isConnected).toBe(true);
  vpn.drop('user');
  await jest.advanceTimersByTimeAsync(1000);
  expect(background.widget().isConnected).toBe(false);

  world.appState.set('active');
  render(inSession(true, bridges));
  await jest.advanceTimersByTimeAsync(1000);
  told.mockClear();
  vpn.drop('user');
  // Two calls would mean that the second mount had added a listener beside the one still running
  // from the first.
  expect(told).toHaveBeenCalledTimes(1);
});

test('the widget changes its colours with the interface', async () => {
  const sync = jest.spyOn(widget, 'syncWidgetSnapshot').mockResolvedValue(undefined);
  let choose: ReturnType<typeof useTheme>['setThemePreference'] = () => undefined;
  const Choice = () => {
    choose = useTheme().setThemePreference;
    return null;
  };
  render(
    <ThemeProvider>
      <WidgetThemeBridge />
      <Choice />
    </ThemeProvider>,
  );
  await act(async () => choose('light'));
  expect(sync).toHaveBeenLastCalledWith({ themePreference: 'light', themeResolved: 'light' });
});

test('the link that started the application acts once, however often the interface is drawn', async () => {
  const follow = jest.spyOn(deepLinks, 'handleDeepLink').mockImplementation(() => undefined);
  simulated.world.launchLink = 'zavoruzazu://disconnect';
  const first = render(inSession(true, <DeepLinkHandler />));
  await act(() => jest.advanceTimersByTimeAsync(10));
  first.unmount();
  render(inSession(true, <DeepLinkHandler />));
  await act(() => jest.advanceTimersByTimeAsync(10));
  simulated.world.links.emit('zavoruzazu://home');
  // A launch link followed again by the second mount would put "disconnect" in the list twice. A
  // link that arrives while the application runs is still followed.
  expect(follow.mock.calls.map(([link]) => link)).toEqual(['zavoruzazu://disconnect', 'zavoruzazu://home']);
});

function renderOpenPayments() {
  const session = { isAuthenticated: true, user: { id: '1' } } as unknown as AuthContextValue;
  render(
    <AuthContext.Provider value={session}>
      <OpenPaymentsBridge />
    </AuthContext.Provider>,
  );
}

test('what became of open payments is asked at the start and on the way back, until the service knows', async () => {
  const settle = jest.spyOn(paymentStatus, 'settleOpenPayments').mockResolvedValue(true);
  // The first answer is false, so askAfterBank asks again 15 seconds later; the true that follows
  // ends the round, and the rest of the minute brings no third question.
  settle.mockResolvedValueOnce(false);
  renderOpenPayments();
  expect(settle).toHaveBeenCalledTimes(1);
  await jest.advanceTimersByTimeAsync(60_000);
  expect(settle).toHaveBeenCalledTimes(2);
  appEvents.emit('YooKassaReturn', {});
  expect(settle).toHaveBeenCalledTimes(3);
});

test('who leaves the payment page before the service knows of the payment is told of it all the same', async () => {
  const settle = jest.spyOn(paymentStatus, 'settleOpenPayments').mockResolvedValue(true);
  jest.spyOn(rootNavigationRef, 'isReady').mockReturnValue(true);
  const routes = [{ name: 'Checkout' }, { name: 'PaymentWebView' }];
  jest.spyOn(rootNavigationRef, 'getRootState').mockReturnValue({ routes } as never);
  renderOpenPayments();
  // The page tells of it by itself, however long it is open.
  await jest.advanceTimersByTimeAsync(40_000);
  expect(settle).not.toHaveBeenCalled();
  // The checks at 0, 15 and 30 seconds found the page open and didn't count towards the three
  // questions. Had they counted, none would be left for the check at 45 seconds, which asks.
  routes.pop();
  await jest.advanceTimersByTimeAsync(60_000);
  expect(settle).toHaveBeenCalledTimes(1);
});
