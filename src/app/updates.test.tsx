/*
 * Tests the offer of a newer version on phone and TV, and the gate that blocks a retired one,
 * against the real apkUpdater and query client. Fetch is replaced to answer with a manifest, the
 * remote configuration comes from a spy, and downloads run in a simulated updater. Both the
 * updater and the query client outlive a test, so each test has to leave them empty for the next.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, screen } from '@testing-library/react-native';
import type { ReactElement } from 'react';
import { apiService } from '@/api/apiService';
import type { RemoteAppConfig } from '@/api/endpoints/telemetry';
import { simulated } from '@/platform/testing';
import { queryClient } from '@/queries/queryClient';
import { TvUpdate } from '@/screens/tv/TvUpdate';
import { renderThemed, settle } from '@/ui/testing';
import { apkUpdater } from '@/updates/apkUpdater';
import { ApkUpdatePrompt } from './ApkUpdatePrompt';
import { ForceUpdateGate } from './ForceUpdateGate';

const MANIFEST = {
  applicationId: 'com.corvath.vpn',
  file: 'Corvath-VPN-Android-9.0.0.apk',
  sha256: 'a'.repeat(64),
  versionCode: 90000,
  size: 45 * 1_048_576,
  version: '9.0.0',
};
/**
 * Both halves are needed to close the gate: the demand, and a minimum above the running version.
 */
const FORCED: RemoteAppConfig = { force_update: true, min_supported_version: '9.0.0' };
const { updater } = simulated;

/**
 * The mocked fetch reads this when its answer is parsed, so a new value changes the later answers
 * without a new mock.
 */
let offered: unknown;
beforeEach(() => {
  jest.useFakeTimers();
  offered = MANIFEST;
  jest
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async () => ({ ok: true, json: async () => offered }) as Response);
});
afterEach(async () => {
  queryClient.clear();
  // The updater lives as long as the process.
  offered = null;
  // Goes back to the default channel, then a forced check that finds no manifest clears the offer.
  // Both come before the mocks are restored, while fetch still gives the empty answer.
  apkUpdater.setChannel(undefined);
  await apkUpdater.check({ force: true });
  jest.restoreAllMocks();
  jest.useRealTimers();
});

/**
 * The configuration must be in place before rendering, because the elements ask for it as they
 * mount.
 */
async function draw(element: ReactElement, config: RemoteAppConfig) {
  jest.spyOn(apiService, 'getAppConfig').mockResolvedValue({ success: true, data: config });
  await renderThemed(<QueryClientProvider client={queryClient}>{element}</QueryClientProvider>);
  await settle(10);
}
/**
 * Finds the button by role and name, so it throws if the button is missing, then lets the work
 * started by the press settle.
 */
const press = async (name: string) => {
  await act(async () => fireEvent.press(screen.getByRole('button', { name })));
  await settle();
};

test('a newer version is offered, can be put off, and is not closed while it comes', async () => {
  await draw(<ApkUpdatePrompt />, {});
  // With the 10 from draw this makes 3910, when nothing may show yet; the next 100 bring it to
  // 4010, when the offer has to be there.
  await settle(3900);
  expect(screen.queryByText('Version 9.0.0 is available')).toBeNull();
  await settle(100);
  screen.getByText(/Download size is about 45 MB/);
  await press('Later');
  expect(screen.queryByText('Version 9.0.0 is available')).toBeNull();

  // The offer was put off above, so it has to be reopened before the download can be tried.
  await act(async () => apkUpdater.reopen());
  updater.configure({
    // This download never completes and fails only when its signal aborts, so it stays under way
    // until Cancel is pressed.
    receive: (_, signal) =>
      new Promise((__, reject) => signal.addEventListener('abort', () => reject(new Error('aborted')))),
  });
  await press('Update');
  await act(async () => updater.progress({ received: 5 * 1_048_576, total: 45 * 1_048_576 }));
  screen.getByText('5.0 of 45 MB');
  // 5 of 45 MB is 11.1 percent, announced as the whole number 11.
  expect(screen.getByRole('progressbar')).toHaveAccessibilityValue({ now: 11 });
  expect(screen.queryByRole('button', { name: 'Close' })).toBeNull();
  await press('Cancel');
  screen.getByRole('button', { name: 'Update' });
});

test('a TV offers it above its panels', async () => {
  await draw(<TvUpdate />, {});
  await act(() => apkUpdater.check({ force: true }));
  screen.getByText('Version 9.0.0 is available');
  updater.configure({
    receive: (_, signal) =>
      new Promise((__, reject) => signal.addEventListener('abort', () => reject(new Error('aborted')))),
  });
  await press('Update');
  // A total of 15 MB is shown with one decimal, unlike the 45 MB of the test before.
  await act(async () => updater.progress({ received: 5.5 * 1_048_576, total: 15 * 1_048_576 }));
  screen.getByText('5.5 of 15.0 MB');
  await press('Cancel');
  await press('Later');
  expect(screen.queryByText('Version 9.0.0 is available')).toBeNull();
});

// Each row lacks one thing that FORCED has: the demand itself, a minimum above the running
// version, or any minimum at all.
test.each<[string, RemoteAppConfig]>([
  ['an update is only recommended', { min_supported_version: '9.0.0' }],
  ['the running version still works', { force_update: true, min_supported_version: '1.0.0' }],
  ['nobody says what works', { force_update: true }],
])('the gate stays open when %s', async (_, config) => {
  await draw(<ForceUpdateGate />, config);
  expect(screen.queryByText('Update required')).toBeNull();
});

test('a retired version can only be updated; where that fails, people help', async () => {
  await draw(<ForceUpdateGate />, { ...FORCED, update_message: 'Servers have moved.' });
  screen.getByText('Servers have moved.');
  screen.getByRole('button', { name: 'Update' });
  // A forced update can't be put off, yet the VPN can still be disconnected from the gate.
  expect(screen.queryByRole('button', { name: 'Later' })).toBeNull();
  screen.getByRole('button', { name: 'Disconnect VPN' });
});

test('the gate looks again for a package that could not be looked for', async () => {
  // Only the first fetch fails. Later ones get the manifest again, so refetching the queries is
  // enough to bring the Update button.
  jest.mocked(fetch).mockRejectedValueOnce(new Error('offline'));
  await draw(<ForceUpdateGate />, FORCED);
  screen.getByText(/update link isn't working/);
  await act(() => queryClient.refetchQueries());
  await settle();
  screen.getByRole('button', { name: 'Update' });
});

test('the gate of a version from a store leads to the link that the service names, if that is sound', async () => {
  const update_url = `https://corvath.example/android/${MANIFEST.file}`;
  await draw(<ForceUpdateGate />, { ...FORCED, distribution_channel: 'store', update_url });
  // Only the first opening is rejected; the second press reaches the simulated openURL, which
  // records the link. That is why openedLinks holds a single entry after two presses.
  jest.spyOn(require('@/platform/links').links, 'openURL').mockRejectedValueOnce(new Error('No browser'));
  await press('Update now');
  screen.getByText("The update link isn't working. Contact support or try again later.");
  await press('Update now');
  expect(simulated.world.openedLinks).toEqual([update_url]);
  expect(screen.queryByText(/update link isn't working/)).toBeNull();
});
