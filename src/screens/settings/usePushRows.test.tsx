/*
 * Tests the push row through a rendered list, with the service calls mocked and the system
 * simulated. Alerts are not drawn: the showAlert mock keeps their buttons, and answer presses one
 * by its text. Each test sets the system's permission before it opens the screen, since the switch
 * reads its state from there on.
 */
import { act, screen, userEvent } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { useTranslation } from '@/i18n/useTranslation';
import * as alerts from '@/platform/alerts';
import { deviceInfo } from '@/platform/deviceInfo';
import { simulated } from '@/platform/testing';
import { CRRows } from '@/ui/CRRows';
import { account, renderScreen } from '../testScreen';
import { usePushRows } from './usePushRows';

function Rows() {
  return <CRRows rows={usePushRows(useTranslation().t)} />;
}

const user = userEvent.setup();
const { push, world } = simulated;
const theSwitch = () => screen.getByRole('switch', { name: 'Push notifications' });
const open = () => renderScreen('Trust', Rows, account());

let buttons: alerts.AlertButton[] = [];
/**
 * Works on the latest alert only. A text that matches no button makes the test throw, and act lets
 * the updates that follow the press settle.
 */
const answer = (text: string) => act(async () => buttons.find((button) => button.text === text)!.onPress?.());

beforeEach(async () => {
  jest.replaceProperty(deviceInfo, 'apiLevel', 35);
  jest.spyOn(alerts, 'showAlert').mockImplementation((_title, _message, given) => {
    buttons = given ?? [];
  });
  // Every call succeeds by default; a test that needs a refusal replaces the answer before it
  // opens the screen.
  for (const call of [
    'setPushPreferences',
    'getPushPreferences',
    'saveFCMToken',
    'removeFCMToken',
  ] as const) {
    jest.spyOn(apiService, call).mockResolvedValue({ success: true, data: { enabled: true } });
  }
  await storage.setAuthToken('token');
});
afterEach(() => jest.restoreAllMocks());

test('off is asked about first; on needs no question', async () => {
  push.allow();
  await open();
  expect(theSwitch()).toBeChecked();
  screen.getByText('Categories and quiet hours');
  await user.press(theSwitch());
  await answer('Cancel');
  // Cancel has no work attached, so the switch was never moved.
  expect(theSwitch()).toBeChecked();
  await user.press(theSwitch());
  await answer('Turn off');
  expect(theSwitch()).not.toBeChecked();
  expect(apiService.setPushPreferences).toHaveBeenLastCalledWith(false);
  screen.getByText('Turn on push notifications first');
  await user.press(theSwitch());
  expect(theSwitch()).toBeChecked();
  // The one token saved comes from the last press; opening the screen while push was on saved
  // none.
  expect(apiService.saveFCMToken).toHaveBeenCalledTimes(1);
});

test('what the system refuses stays off, and goes on by itself once its settings allow it', async () => {
  push.answerPermissionWith(async () => false);
  await open();
  await user.press(theSwitch());
  expect(theSwitch()).not.toBeChecked();
  // Without the system's permission the service is not told of a yes.
  expect(apiService.setPushPreferences).not.toHaveBeenCalled();

  await answer('Settings');
  expect(world.openedLinks).toEqual(['settings:']);
  // The trip to the settings is played as background, then active, with the permission granted in
  // between. No further press follows, so the return alone has to finish the job.
  await act(async () => world.appState.set('background'));
  push.allow();
  await act(async () => world.appState.set('active'));
  expect(apiService.saveFCMToken).toHaveBeenCalledTimes(1);
  expect(theSwitch()).toBeChecked();
});

test('a store that fails shows off', async () => {
  push.allow();
  await open();
  // Set after the screen has opened, so that the failure hits a write made by turning off and not
  // one made at the start.
  simulated.keyValue.controls.failNext('setItem');
  await user.press(theSwitch());
  await answer('Turn off');
  expect(theSwitch()).not.toBeChecked();
});

test('a service that does not take the yes leaves the switch off, and the user is told', async () => {
  push.allow();
  // The permission is granted, so a stored no is needed for the switch to start as off.
  await storage.setString(APP_STORAGE_KEYS.pushEnabled, 'false');
  jest.mocked(apiService.setPushPreferences).mockResolvedValue({ success: false, error: 'offline' });
  // The read fails as well, so the sync after the refused yes gets no state from the service.
  jest.mocked(apiService.getPushPreferences).mockResolvedValue({ success: false, error: 'offline' });
  await open();
  await user.press(theSwitch());
  expect(theSwitch()).not.toBeChecked();
  expect(alerts.showAlert).toHaveBeenCalledWith('Push notifications', 'Try again later.');
});
