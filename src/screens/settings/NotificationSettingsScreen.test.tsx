/*
 * Tests how stored notification preferences are normalized and how the settings screen loads,
 * saves and shows them. The two API methods are replaced by spies, so each test decides what the
 * server answers and when. Unless a test says otherwise, loading succeeds with quiet hours alone
 * and saving fails.
 */
import { act, screen, userEvent, waitFor } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import { account, renderScreen } from '../testScreen';
import { DEFAULT_NOTIFICATION_PREFERENCES, normalizePreferences } from './notificationPreferences';
import { NotificationSettingsScreen } from './NotificationSettingsScreen';

const user = userEvent.setup();
const open = (session = account()) =>
  renderScreen('NotificationSettings', NotificationSettingsScreen, session);
const aSwitch = (name: string) => screen.getByRole('switch', { name });

const get = jest.spyOn(apiService, 'getNotificationPreferences');
const update = jest.spyOn(apiService, 'updateNotificationPreferences');
const failure = { success: false, error: 'offline' } as const;

beforeEach(() => {
  // mockReset also drops recorded calls and unused one-time answers, so call counts cover one
  // test. The data leaves out the push categories, which therefore show their defaults.
  get.mockReset().mockResolvedValue({ success: true, data: { quiet_hours: { from: '23:00', to: '07:00' } } });
  update.mockReset().mockResolvedValue(failure);
});

// Input that is no usable object gives the defaults. In the third case the missing categories
// follow enabled: false, the explicit marketing: true stays, and transactional remains true even
// when sent as false. An empty tz is replaced, an empty from is kept.
test.each<[unknown, object]>([
  [null, DEFAULT_NOTIFICATION_PREFERENCES],
  ['text', DEFAULT_NOTIFICATION_PREFERENCES],
  [
    { enabled: false, push: { transactional: false, marketing: true } },
    {
      push: { transactional: true, operational: false, behavioral: false, marketing: true },
      quiet_hours: { enabled: false, from: null, to: null, tz: 'Europe/Moscow' },
      enabled: false,
    },
  ],
  [[], { quiet_hours: { from: null }, push: { marketing: true } }],
  [{ quiet_hours: { from: '', tz: '' } }, { quiet_hours: { from: '', tz: 'Europe/Moscow' } }],
])('the preferences %j', (sent, expected) => {
  expect(normalizePreferences(sent)).toMatchObject(expected);
});

test('one switch is one request, and the answer counts; a second switch waits for it', async () => {
  let answer: (value: unknown) => void = () => undefined;
  // The promise stays open until the test calls answer, which holds the save in its running state.
  // The executor runs at once, so answer is the real resolve before the first press.
  update.mockReturnValue(new Promise((resolve) => (answer = resolve as typeof answer)));
  await open();
  screen.getByText('From 23:00 — 07:00 optional notifications arrive in the morning');
  await user.press(aSwitch('Offers and news'));
  await user.press(aSwitch('Quiet hours'));
  expect(update.mock.calls).toEqual([[{ push: { marketing: false } }]]);
  expect(aSwitch('Offers and news')).not.toBeChecked();
  // The notice has its place before it is seen: its arrival moves no switch.
  expect(screen.queryByText('Notification settings saved.')).toBeNull();
  screen.getByText('Notification settings saved.', { includeHiddenElements: true });

  // The answer says nothing of marketing, so that switch returns to its default, on, although the
  // user had just turned it off.
  await act(async () => answer({ success: true, data: { push: { behavioral: false } } }));
  screen.getByText('Notification settings saved.');
  expect(aSwitch('Offers and news')).toBeChecked();
  expect(aSwitch('Tips and reminders')).not.toBeChecked();
});

test('a failed save puts the switch back and says so', async () => {
  await open();
  await user.press(aSwitch('Hide text on lock screen'));
  expect(update).toHaveBeenCalledWith({ hide_content_on_lockscreen: true });
  expect(aSwitch('Hide text on lock screen')).not.toBeChecked();
  screen.getByText(/^Could not save your settings/);
});

test('another account sees its own preferences, and nothing of what was on its way for the one before', async () => {
  let answer: (value: unknown) => void = () => undefined;
  // Only the first account's request hangs; the second account gets the usual answer, without
  // categories. If the late marketing: false got through, the switch below would be off.
  get.mockReturnValueOnce(new Promise((resolve) => (answer = resolve as typeof answer)));
  const view = await open();
  storage.invalidateSession();
  const session = account();
  view.redrawWith({ ...session, user: { ...session.user!, id: '2' } });
  await act(async () => answer({ success: true, data: { push: { marketing: false } } }));
  expect(aSwitch('Offers and news')).toBeChecked();
  expect(get).toHaveBeenCalledTimes(2);
});

test('preferences that did not load can be asked for again', async () => {
  // One failure only: the retry meets the successful answer again.
  get.mockResolvedValueOnce(failure);
  await open();
  expect(screen.queryAllByRole('switch')).toEqual([]);
  await user.press(screen.getByText('Retry'));
  aSwitch('Quiet hours');
});

test('with messages off the categories wait, until the user has allowed them elsewhere', async () => {
  await storage.setString('@settings:push_enabled', 'false');
  await open();
  await screen.findByText('Paused');
  screen.getByText(/^Push notifications are off/);
  await storage.setString('@settings:push_enabled', 'true');
  // Coming back to the foreground is the moment at which the changed setting has to be noticed;
  // reading it takes time, hence waitFor.
  act(() => simulated.world.appState.set('background'));
  act(() => simulated.world.appState.set('active'));
  await waitFor(() => screen.getByText('Always'));
});
