/*
 * Drives the whole application against a test backend to check the page of a single device:
 * editing, leaving with unsaved changes, opening from a message and deleting. Each of these tests
 * signs in through openAsOwner with an address of its own, and opens the page from a row or by id.
 * Faults and held answers are set up before the press whose request should meet them. The table at
 * the end checks genitive without any screen.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native';
import { Alert } from 'react-native';
import type { Fault } from '../../../backend/remoteControl';
import { latestAccount } from '../../../backend/switches';
import { apiService } from '@/api/apiService';
import { backendForTests, signInAsOwner } from '@/api/testBackend';
import { getDeviceId } from '@/core/identity';
import { navigateMainTab } from '@/navigation/navigate';
import { navigateToScreen } from '@/navigation/navigateToScreen';
import { openApplication, press, typeInto } from '@/screens/signIn/testNavigator';
import { genitive } from './DevicePageDeleteSheet';

// The home tab plays no part here, so it draws nothing.
jest.mock('@/screens/home/HomeScreen', () => ({ HomeScreen: () => null }));

const backend = backendForTests();
/**
 * Looks the account up on each call, so a test can wait for a deletion to show in the backend's
 * state.
 */
const devices = () => latestAccount(backend.state)!.devices;

/** The owner of a paid plan with further phones, at the list of devices. */
async function openAsOwner(email: string) {
  const application = await openApplication({ isAuthenticated: true });
  // The order counts: this phone is registered under the paid plan before the slots are filled,
  // and the session opens after both, so the list is first shown with the account in its final
  // state.
  await act(async () => {
    const { user, accessToken, subscription, role } = await signInAsOwner(email);
    backend.turn('plan-paid');
    await apiService.registerCurrentDevice();
    backend.turn('slots-full');
    await application.session.signInWithBackendSession(accessToken, user, subscription, { role });
    navigateMainTab('Devices');
  });
  // Callers press rows straight away, so the list has to be there before this returns.
  await screen.findByText('Phone 2');
  return application;
}

const openPage = async (name: string | RegExp) => {
  await press(name);
  // The loading view doesn't have this text, so finding it means that the device page itself is
  // shown.
  await screen.findByText('Device type');
};
/**
 * Passes an id without a record, which sends the screen down its lookup path instead of the one a
 * row takes.
 */
const message = (deviceId?: string) => act(async () => navigateToScreen('DeviceManage', { deviceId }));

test('the owner renames a device and chooses its type; what the service did not take stays in the form', async () => {
  await openAsOwner('names@corvath.example');
  // The row's label goes on after the name with the status, so just its beginning is matched.
  await openPage(/^Phone 2/);
  // Spaces alone count as no name, and the form says so itself.
  await typeInto('Name', '   ');
  await press('Save');
  screen.getByText('Enter device name');

  await typeInto('Name', ' Dad ');
  fireEvent.press(screen.getByRole('radio', { name: 'Computer' }));
  backend.failNext({ path: '/devices/', method: 'PATCH', loseAnswer: true, times: 2 });
  await press('Save');
  await screen.findByText('Network error. Try again.');
  // The answer reports success, but its record carries no device type, so the form has to notice
  // that the choice wasn't taken.
  backend.failNext({ path: '/devices/', method: 'PATCH', body: { success: true, data: { id: '1' } } });
  await press('Save');
  await screen.findByText('Could not save the device type');
  // The field keeps what was typed, spaces included; the trimming shows up only in the request
  // checked below.
  screen.getByDisplayValue(' Dad ');
  await press('Save');
  await screen.findByText('Dad');
  const saves = backend.state.requests.filter(({ method }) => method === 'PATCH');
  // The tile read out as Computer has the id laptop on the page but is sent as desktop.
  expect(saves.at(-1)!.body).toEqual({ name: 'Dad', displayFormFactor: 'desktop' });
  // Once saved, the form no longer differs from the device, so there is nothing left to save.
  screen.getByRole('button', { name: 'Save', disabled: true });
});

test('whoever leaves with a new name that is not saved is asked, and not when the device is deleted', async () => {
  // The alert is kept from opening; the test reads its arguments and presses its buttons by
  // calling them.
  const alert = jest.spyOn(Alert, 'alert').mockImplementation(() => undefined);
  const { routes } = await openAsOwner('leaving@corvath.example');
  await openPage(/^Phone 2/);
  await typeInto('Name', 'Dad');
  await press('Back');
  // The page stays until the question is answered.
  expect(routes()).toEqual(['Main', 'DeviceManage']);
  const [title, , buttons] = alert.mock.lastCall!;
  expect(title).toBe('Rename device');
  await act(async () => buttons!.find(({ text }) => text === 'Save')!.onPress!());
  await waitFor(() => expect(routes()).toEqual(['Main']));
  await screen.findByText('Dad');

  await openPage(/^Phone 3/);
  await typeInto('Name', 'Mum');
  await press('Delete device');
  await press('Delete');
  expect(routes()).toEqual(['Main']);
  // The one call is the question about Phone 2. Deleting Phone 3 with "Mum" still unsaved added
  // none.
  expect(alert).toHaveBeenCalledTimes(1);
  alert.mockRestore();
});

test('whoever leaves while a name is being saved sees it in the list at once, or learns that it failed', async () => {
  const alert = jest.spyOn(Alert, 'alert').mockImplementation(() => undefined);
  await openAsOwner('slow@corvath.example');
  // Leaves while the save is still waiting for its answer and returns the function that lets the
  // answer through.
  const saveAndLeave = async (device: RegExp, name: string, fault: Partial<Fault> = {}) => {
    await openPage(device);
    await typeInto('Name', name);
    const answer = backend.holdNextAnswer({ path: '/devices/', method: 'PATCH', ...fault });
    await press('Save');
    await press('Back');
    return answer;
  };
  // The reads of the list are held back too, so "Dad" can't have come from a fresh list; it has to
  // come from the answer to the save.
  const answerLists = backend.holdNextAnswer({ path: '/devices/', method: 'GET', times: 9 });
  const answer = await saveAndLeave(/^Phone 2/, 'Dad');
  answer();
  await screen.findByText('Dad');
  answerLists();

  // The extra call releases the answer at once, and the fault then loses it. With the page gone,
  // an alert has to tell of the failure.
  (await saveAndLeave(/^Phone 3/, 'Mum', { loseAnswer: true, times: 2 }))();
  await waitFor(() => expect(alert).toHaveBeenCalled());
  expect(alert.mock.lastCall!.slice(0, 2)).toEqual(['Rename device', 'Network error. Try again.']);
  alert.mockRestore();
});

test('a message opens a device by either of its ids; the one in use cannot be deleted', async () => {
  const { routes } = await openAsOwner('messages@corvath.example');
  // This is the id the installation gives itself, not the id of the record; the lookup accepts
  // either.
  await message(await getDeviceId());
  await screen.findByText('This device is currently in use. It cannot be removed from the subscription.');
  await press('Delete device');
  // The obstacle stops the press before the confirmation sheet opens.
  expect(screen.queryByText(/will lose subscription access/)).toBeNull();

  // An id that no device has and a missing id both end at the list.
  for (const id of ['nobody', undefined]) {
    await message(id);
    await waitFor(() => expect(routes()).toEqual(['Main']));
    screen.getByRole('heading', { name: 'Your devices' });
  }
});

test('a deletion begun from a message ends at the list, which tells that it failed', async () => {
  const { routes } = await openAsOwner('deletions@corvath.example');
  const { id, name } = devices().at(-1)!;
  await message(id);
  await screen.findByText('Device type');
  // The service refuses outright, so the device must still be in the list afterwards, beside the
  // notice.
  backend.failNext({ path: '/devices/', method: 'DELETE', status: 403, code: 'owner_required' });
  await press('Delete device');
  await press('Delete');
  expect(routes()).toEqual(['Main']);
  await screen.findByText('Could not delete device');
  await screen.findByText(name);

  await openPage(new RegExp(`^${name}`));
  await press('Delete device');
  // Here the answer is lost although the device does go, so the list must drop it without ever
  // having had a confirmation.
  backend.failNext({ path: '/devices/', method: 'DELETE', loseAnswer: true });
  await press('Delete');
  await waitFor(() => expect(devices().map((one) => one.id)).not.toContain(id));
  await waitFor(() => expect(screen.queryByText(name)).not.toBeOnTheScreen());
});

// The cases cover a space at the end, a capital ending that turns into a small letter, the second
// ending, and a label that stays as it is.
test.each([
  ['Лампа ', 'Лампы'],
  ['ДачА', 'Дачы'],
  ['Станция', 'Станции'],
  ['Pixel 9', 'Pixel 9'],
])('%s: the device of %s', (label, owner) => expect(genitive(label)).toBe(owner));
