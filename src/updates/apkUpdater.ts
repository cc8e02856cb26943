import { useSyncExternalStore } from 'react';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { onReturn } from '@/platform/appState/onReturn';
import {
  AppUpdaterNativeModule,
  UPDATE_PROGRESS_EVENT,
  type AppUpdaterModule,
  type UpdateProgress,
} from '@/platform/appUpdater';
import { nativeEvents } from '@/platform/nativeEvents';
import { isWithinLast } from '@/tools/dates';
import { singleFlight } from '@/tools/singleFlight';
import { createStore } from '@/tools/store';
import { withTimeout } from '@/tools/withTimeout';
import { quietly } from '@/tools/quietly';
import { parseRecord } from '@/tools/jsonRecord';
import { fetchLatestRelease, type ApkRelease } from './releases';

export interface ApkUpdateState {
  status:
    | 'idle'
    | 'checking'
    | 'up_to_date'
    | 'available'
    | 'downloading'
    | 'installing'
    | 'needs_permission'
    | 'error';
  /** A release newer than the installed one, when there is any. */
  release: ApkRelease | null;
  installedVersion: string | null;
  /** Bytes. */
  received: number;
  total: number;
  errorCode: string | null;
  /** The user has put this release aside. */
  dismissed: boolean;
}

const NO_UPDATE: ApkUpdateState = {
  status: 'idle',
  release: null,
  installedVersion: null,
  received: 0,
  total: 0,
  errorCode: null,
  dismissed: false,
};

interface UpdaterServices {
  /** Absent in builds that a store keeps up to date: nothing then ever happens here. */
  module: AppUpdaterModule | undefined;
  fetchLatestRelease: () => Promise<ApkRelease | null>;
}

const DISMISSED_KEY = APP_STORAGE_KEYS.apkUpdateDismissed;
const DISMISSED_FOR_MS = 259_200_000;
const CHECK_PERIOD_MS = 21_600_000;
/** Until the installer shows, nothing on the screen can be pressed or closed: that has to end. */
const INSTALL_LIMIT_MS = 60_000;

/** What a user has begun; no check may take its place. */
const UNDER_WAY: readonly ApkUpdateState['status'][] = ['downloading', 'installing', 'needs_permission'];
/** With these codes the package itself is bad. */
const BAD_PACKAGE: readonly string[] = ['CHECKSUM_MISMATCH', 'SIGNATURE_MISMATCH', 'INVALID_PACKAGE'];

export const isBadPackage = (code: string | null) => code !== null && BAD_PACKAGE.includes(code);

/** Keeps an application up to date that no store looks after: finds, fetches and installs its newer packages. */
export function createApkUpdater({ module, fetchLatestRelease }: UpdaterServices) {
  const store = createStore(NO_UPDATE);
  const { patch } = store;
  const isNow = (status: ApkUpdateState['status']) => store.get().status === status;

  /** The package that was downloaded and verified. */
  let kept: { path: string; versionCode: number; sha256: string } | null = null;
  let lastCheckAt = 0;
  let isAllowed = true;
  /** The user has put the update aside after asking for it: no installer may open by itself. */
  let isPutAside = false;

  if (module) {
    onReturn(() => {
      if (isNow('needs_permission')) {
        // The system didn't say whether it permits this; it is asked again at the next return.
        install().catch(() => undefined);
      }
    });
    nativeEvents.subscribe<UpdateProgress>(UPDATE_PROGRESS_EVENT, ({ received, total }) => {
      if (isNow('downloading')) patch({ received, total: total > 0 ? total : store.get().total });
    });
  }

  /** The channel by which the service delivers this application. */
  function setChannel(channel: string | null | undefined): void {
    isAllowed = channel !== 'store';
    if (!isAllowed && isNow('available')) patch({ status: 'idle', release: null });
  }

  async function check({ force = false } = {}): Promise<void> {
    if (!module || !isAllowed || UNDER_WAY.includes(store.get().status)) return;
    if (!force && isWithinLast(CHECK_PERIOD_MS, lastCheckAt)) return;
    await runCheck();
  }

  const runCheck = singleFlight(async () => {
    lastCheckAt = Date.now();
    patch({ status: 'checking', errorCode: null });
    const found = await find().catch(
      () => ({ status: store.get().release ? 'available' : 'idle', errorCode: 'CHECK_FAILED' }) as const,
    );
    // The user may have started the update that was known before.
    if (!isNow('checking')) return;
    patch(isAllowed ? found : { status: 'idle', release: null });
  });

  async function find(): Promise<Partial<ApkUpdateState>> {
    const [installed, release] = await Promise.all([module!.getInstalledVersion(), fetchLatestRelease()]);
    const installedVersion = installed.versionName;
    if (!release || release.versionCode <= installed.versionCode) {
      return { status: 'up_to_date', release: null, installedVersion };
    }
    const dismissed = await isDismissed(release);
    return { status: 'available', release, installedVersion, dismissed, received: 0, total: release.size };
  }

  /** Downloads the known release unless that was done before, and hands it to the system's installer. */
  async function start(): Promise<void> {
    const { release } = store.get();
    if (!module || !release || isNow('downloading')) return;
    isPutAside = false;
    const { url, sha256, size, file, versionCode } = release;
    if (kept?.versionCode !== versionCode || kept.sha256 !== sha256) kept = null;
    try {
      if (!kept) {
        patch({ status: 'downloading', received: 0, total: size, errorCode: null });
        kept = { path: await module.download(url, sha256, size, file), versionCode, sha256 };
      }
      await install();
    } catch (error) {
      const errorCode = codeOf(error) ?? 'DOWNLOAD_FAILED';
      if (errorCode === 'CANCELLED') return patch({ status: 'available', received: 0 });
      kept = null;
      patch({ status: 'error', errorCode });
    }
  }

  /** Fails only where the system doesn't say whether it lets this application install. */
  const install = singleFlight(async () => {
    if (!module || !kept) return;
    if (!(await module.canInstallPackages())) return patch({ status: 'needs_permission' });
    // The user may have put the update aside, even while the system was being asked.
    if (isPutAside) return;
    patch({ status: 'installing' });
    try {
      await withTimeout(module.install(kept.path), INSTALL_LIMIT_MS, () => null);
      // The user may leave the installer, and start once more.
      patch({ status: 'available' });
    } catch (error) {
      const errorCode = codeOf(error) ?? 'INSTALL_FAILED';
      if (isBadPackage(errorCode)) kept = null;
      const status = errorCode === 'INSTALL_PERMISSION_REQUIRED' ? 'needs_permission' : 'error';
      patch({ status, errorCode });
    }
  });

  // A cancel that is refused changes nothing on the screen, and the user can press again.
  const cancel = () => quietly(() => module?.cancel());

  /** Puts the release aside for some days. */
  async function dismiss(): Promise<void> {
    isPutAside = true;
    patch({ dismissed: true });
    const { release } = store.get();
    if (!release) return;
    const record = { versionCode: release.versionCode, at: Date.now() };
    // If this can't be stored, the release stays put aside only until the next check.
    await storage.setString(DISMISSED_KEY, JSON.stringify(record)).catch(() => undefined);
  }

  function reopen(): void {
    if (!store.get().release) return;
    isPutAside = false;
    patch({ dismissed: false });
  }

  function openPermissionSettings(): Promise<void> {
    // Whoever goes there wants the update, also after closing the sheet that lay over the gate.
    isPutAside = false;
    return quietly(() => module?.openInstallPermissionSettings());
  }

  return {
    isSupported: module !== undefined,
    getState: store.get,
    subscribe: store.subscribe,
    setChannel,
    check,
    start,
    cancel,
    dismiss,
    reopen,
    openPermissionSettings,
  };
}

async function isDismissed({ versionCode }: ApkRelease): Promise<boolean> {
  const record = parseRecord(await storage.getString(DISMISSED_KEY).catch(() => null));
  return record?.versionCode === versionCode && isWithinLast(DISMISSED_FOR_MS, Number(record.at));
}

function codeOf(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null)?.code;
  return typeof code === 'string' && code ? code : undefined;
}

export const apkUpdater = createApkUpdater({ module: AppUpdaterNativeModule, fetchLatestRelease });

export function useApkUpdate(): ApkUpdateState {
  const { subscribe, getState } = apkUpdater;
  return useSyncExternalStore(subscribe, getState, getState);
}
