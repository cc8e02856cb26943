/*
 * Checks when engagement has to hold back, because the user or the connection is busy. A route, a
 * window, an alert or a VPN state is brought about and then read through `engagementServices`. The
 * window and the alert are real state of their modules, so their tests also end them and expect
 * the answer to turn false.
 */
import { render } from '@testing-library/react-native';
import { Alert } from 'react-native';
import { rootNavigationRef } from '@/navigation/navigate';
import { showAlert } from '@/platform/alerts';
import { ModalWindow } from '@/platform/modal';
import { vpnMachine } from '@/vpn/vpnMachine';
import { engagementServices } from './services';

afterEach(() => jest.restoreAllMocks());

test.each([
  ['Home', false],
  ['SupportChat', false],
  ['Checkout', true],
  ['PaymentWebView', true],
  ['AccountAccess', true],
  ['AccountDeletion', true],
])('at the screen %s the user is left alone: %s', (name, isBusy) => {
  jest.spyOn(rootNavigationRef, 'isReady').mockReturnValue(true);
  jest.spyOn(rootNavigationRef, 'getCurrentRoute').mockReturnValue({ key: name, name } as never);
  expect(engagementServices.isUserBusy()).toBe(isBusy);
});

test('another window comes first', () => {
  const { unmount } = render(<ModalWindow onRequestClose={() => undefined}>{null}</ModalWindow>);
  expect(engagementServices.isUserBusy()).toBe(true);
  unmount();
  expect(engagementServices.isUserBusy()).toBe(false);
});

test('so does a question that waits for its answer', () => {
  const open = jest.spyOn(Alert, 'alert').mockImplementation(() => undefined);
  showAlert('Log out?');
  expect(engagementServices.isUserBusy()).toBe(true);
  // Nothing is drawn by the mocked `Alert`, so the test presses the first button itself: the third
  // argument of the call is the list of buttons.
  open.mock.lastCall![2]![0]!.onPress!();
  expect(engagementServices.isUserBusy()).toBe(false);
});

test.each([
  [{ state: 'connected' }, false],
  [{ state: 'error' }, false],
  [{ state: 'loading_config' }, true],
  [{ state: 'disconnecting' }, true],
  [{ state: 'idle', isStarting: true }, true],
  [{ state: 'idle', reconnectScheduledAt: 1 }, true],
])('a connection of %j keeps the user busy: %s', (snapshot, isBusy) => {
  // Taken before the spy replaces `getSnapshot`, so that a case changes only its own fields of a
  // full snapshot.
  const idle = vpnMachine.getSnapshot();
  jest.spyOn(vpnMachine, 'getSnapshot').mockReturnValue({ ...idle, ...snapshot } as typeof idle);
  expect(engagementServices.isVpnBusy()).toBe(isBusy);
});
