/*
 * Drives the updater through checking, downloading, asking for permission and installing, against
 * a simulated native module and a mocked release lookup. Time is fake, so waits of hours pass at
 * once. Most tests begin with `ready`, which has already made one check and thereby one call of
 * `fetchLatestRelease`. What reached the installer is read from `updater.handedOver()`, and the
 * native calls from the recorded list.
 */
import { createHash } from 'node:crypto';
import { simulated } from '@/platform/testing';
import { createApkUpdater } from './apkUpdater';
import type { ApkRelease } from './releases';

const HOUR = 3_600_000;
const CONTENT = new Uint8Array([1, 2, 3]);
const NEWER = release(10300);
const { updater, world } = simulated;

/**
 * The checksum and the size of 3 belong to `CONTENT`, so a download that delivers `CONTENT` passes
 * the check whatever the version code.
 */
function release(versionCode: number): ApkRelease {
  const file = `Corvath-VPN-Android-${versionCode}.apk`;
  const sha256 = createHash('sha256').update(CONTENT).digest('hex');
  return {
    version: `${versionCode}`,
    versionCode,
    file,
    url: `https://example.org/${file}`,
    sha256,
    size: 3,
  };
}

const fetchLatestRelease = jest.fn<Promise<ApkRelease | null>, []>();
const create = () => createApkUpdater({ module: updater.module, fetchLatestRelease });
const calls = (operation: string) => updater.controls.calls.filter((call) => call.operation === operation);
/**
 * With 0 it only lets promises and timers that are due now go on.
 */
const pass = (ms = 0) => jest.advanceTimersByTimeAsync(ms);

/** An updater that knows a newer version, on a device that lets it install. */
async function ready() {
  const made = create();
  await made.check();
  return made;
}

beforeEach(() => {
  jest.useFakeTimers();
  // This answer is the default. The tests put single answers before it with the `Once` variants,
  // after which `NEWER` comes back.
  fetchLatestRelease.mockReset().mockResolvedValue(NEWER);
  updater.configure({ receive: async () => CONTENT, load: () => 'allowed' });
});
afterEach(() => jest.useRealTimers());

test('looks for a newer version every six hours, once at a time, and keeps a known one when that fails', async () => {
  const apk = create();
  // Even a forced check joins the one that is running, hence a single request.
  await Promise.all([apk.check(), apk.check({ force: true })]);
  expect(fetchLatestRelease).toHaveBeenCalledTimes(1);
  expect(apk.getState()).toMatchObject({ status: 'available', release: NEWER, installedVersion: '1.2.10' });

  // One millisecond short of six hours an unforced check asks nobody. The `pass(1)` below
  // completes the interval.
  await pass(6 * HOUR - 1);
  await apk.check();
  expect(fetchLatestRelease).toHaveBeenCalledTimes(1);
  fetchLatestRelease.mockRejectedValueOnce(new Error('offline'));
  await pass(1);
  await apk.check();
  expect(apk.getState()).toMatchObject({ status: 'available', release: NEWER });

  fetchLatestRelease.mockResolvedValueOnce(release(10210));
  await apk.check({ force: true });
  expect(apk.getState()).toMatchObject({ status: 'up_to_date', release: null });
  // Here no newer version is known, so the failure ends in `idle`. The earlier failure kept
  // `available` because `NEWER` was known.
  fetchLatestRelease.mockRejectedValueOnce(new Error('offline'));
  await apk.check({ force: true });
  expect(apk.getState().status).toBe('idle');
});

test('a version that was put aside stays so for three days, a newer one shows at once', async () => {
  const apk = await ready();
  await apk.dismiss();
  apk.reopen();
  expect(apk.getState().dismissed).toBe(false);
  // `reopen` brought the version back for the first updater only. A new one still finds the stored
  // dismissal.
  const restarted = await ready();
  expect(restarted.getState().dismissed).toBe(true);

  fetchLatestRelease.mockResolvedValueOnce(release(10400));
  await restarted.check({ force: true });
  expect(restarted.getState().dismissed).toBe(false);
  // The dismissal of `NEWER` has run out after 72 hours, so another new updater shows that version
  // again.
  await pass(72 * HOUR);
  expect((await ready()).getState().dismissed).toBe(false);
});

test('a store that delivers the updates ends the search, a running one too', async () => {
  const apk = await ready();
  apk.setChannel('store');
  expect(apk.getState()).toMatchObject({ status: 'idle', release: null });
  await apk.check({ force: true });
  expect(fetchLatestRelease).toHaveBeenCalledTimes(1);
  apk.setChannel(undefined);
  // Not awaited, so that the channel changes while the request is under way. Its answer must not
  // bring the release back.
  const checking = apk.check({ force: true });
  apk.setChannel('store');
  await checking;
  expect(apk.getState()).toMatchObject({ status: 'idle', release: null });
});

test('a download shows its progress, can be stopped, and begins anew after that', async () => {
  const apk = await ready();
  // This download ends only when its signal is aborted, which keeps the updater in `downloading`
  // until `cancel`.
  updater.configure({
    receive: (_, signal) =>
      new Promise((__, reject) => signal.addEventListener('abort', () => reject(new Error('aborted')))),
  });
  // The end of a check that runs meanwhile must not hide the download.
  const checking = apk.check({ force: true });
  // Awaiting this here would hang, since it settles only after `cancel` below.
  const starting = apk.start();
  await checking;
  // A start during a download does nothing. The count of 2 further down consists of the stopped
  // download and the later one.
  await apk.start();
  // The module reports no total, so the release's own size of 3 is shown.
  updater.progress({ received: 2, total: 0 });
  expect(apk.getState()).toMatchObject({ status: 'downloading', received: 2, total: 3 });
  await apk.cancel();
  await starting;
  expect(apk.getState()).toMatchObject({ status: 'available', received: 0, errorCode: null });

  updater.configure({ receive: async () => CONTENT });
  await apk.start();
  expect(calls('download')).toHaveLength(2);
  expect(apk.getState().status).toBe('available');
  expect(updater.handedOver()).toEqual([NEWER.file]);
});

// The last column tells whether the package survives the failure. An invalid one is fetched again,
// giving 2 downloads, but after a lack of space or an unnamed install error the file is still good
// and 1 is enough.
test.each([
  ['download', 'SIGNATURE_MISMATCH', 2],
  ['download', undefined, 2],
  ['install', 'INVALID_PACKAGE', 2],
  ['install', 'NO_SPACE', 1],
  ['install', undefined, 1],
] as const)(
  'after a failed %s (%s) the next try makes it %s downloads',
  async (operation, code, downloads) => {
    const apk = await ready();
    updater.refuseNext(operation, code);
    await apk.start();
    // Failures without a code get a general one that depends on the step.
    const errorCode = code ?? (operation === 'install' ? 'INSTALL_FAILED' : 'DOWNLOAD_FAILED');
    expect(apk.getState()).toMatchObject({ status: 'error', errorCode });
    await apk.start();
    expect(calls('download')).toHaveLength(downloads);
    expect(updater.handedOver()).toEqual([NEWER.file]);
  },
);

test('a damaged package is not installed; one that was fetched for an older release is fetched anew', async () => {
  const apk = await ready();
  // One byte of 9 does not have the checksum of `CONTENT`, so the package must be refused before
  // it reaches the installer.
  updater.configure({ receive: async () => new Uint8Array([9]) });
  await apk.start();
  expect(apk.getState()).toMatchObject({ status: 'error', errorCode: 'CHECKSUM_MISMATCH' });
  updater.configure({ receive: async () => CONTENT });
  await apk.start();

  // Both releases have the same content and checksum. Only version and file name tell them apart,
  // so a package kept from the older one must not pass for the newer.
  fetchLatestRelease.mockResolvedValueOnce(release(10400));
  await apk.check({ force: true });
  await apk.start();
  expect(updater.handedOver()).toEqual([NEWER.file, release(10400).file]);
});

test('an installer that never opens leaves the user free to go on', async () => {
  const apk = await ready();
  await apk.start();
  // The installer would answer after an hour, but the updater stops waiting after one minute: at
  // 59 seconds it is still `installing`, at 60 it is `available` again.
  updater.controls.delayNext('install', HOUR);
  const starting = apk.start();
  await pass(59_000);
  expect(apk.getState().status).toBe('installing');
  await pass(1000);
  await starting;
  expect(apk.getState().status).toBe('available');
});

test('without the permission it waits, and goes on when the user comes back with it', async () => {
  let isAllowed = false;
  // Read anew on each call, so that flipping `isAllowed` later acts like a permission given in the
  // settings.
  updater.configure({ load: () => (isAllowed ? 'allowed' : null) });
  const apk = await ready();
  const comeBack = async () => {
    // Going to the background first makes the next `active` a real return to the application.
    world.appState.set('background');
    world.appState.set('active');
    await pass();
  };
  await apk.start();
  // Neither a forced check nor a return without the permission may end the waiting.
  await apk.check({ force: true });
  await comeBack();
  expect(apk.getState().status).toBe('needs_permission');

  isAllowed = true;
  // Although the permission is there now, a dismissed update must not install itself on return.
  // `reopen` lifts that, and the next return goes on.
  await apk.dismiss();
  await comeBack();
  expect(updater.handedOver()).toEqual([]);
  apk.reopen();
  await comeBack();
  expect(updater.handedOver()).toEqual([NEWER.file]);
  expect(apk.getState().status).toBe('available');
});

test('whoever gives the permission after all gets the update, also when it had been put aside', async () => {
  let permission: string | null = null;
  updater.configure({ load: () => permission, save: (text) => void (permission = text) });
  const apk = await ready();
  await apk.start();
  await apk.dismiss();
  // Opening the settings from the updater is a wish to go on, so it outweighs the dismissal just
  // before it.
  await apk.openPermissionSettings();
  await pass();
  expect(updater.handedOver()).toEqual([NEWER.file]);
});

test('a build without the native module never looks for packages', async () => {
  // Without a module even a forced check stops before the release lookup, and `start` leaves the
  // state at `idle`.
  const apk = createApkUpdater({ module: undefined, fetchLatestRelease });
  await apk.check({ force: true });
  await apk.start();
  expect(apk.isSupported).toBe(false);
  expect(apk.getState().status).toBe('idle');
  expect(fetchLatestRelease).not.toHaveBeenCalled();
});
