/*
 * Plays the updater of a device in memory. `download` takes the bytes from `settings.receive`,
 * compares their SHA-256 with the expected one and notes the path it returns; `install` accepts
 * only such a path and hands the file to `showInstaller`. What touches the outside comes from
 * `settings`, which `configure` replaces piece by piece. At most one download is the current one,
 * and `cancel` reaches only that.
 */
import { UPDATE_PROGRESS_EVENT, type AppUpdaterModule, type UpdateProgress } from '../appUpdater/types';
import { controlled } from './controls';
import { world } from './world';

interface Settings {
  /** The device remembers what the user has allowed. */
  load: () => string | null;
  save: (text: string) => void;
  /** Brings the package from the service. */
  receive: (
    url: string,
    signal: AbortSignal,
    onReceived: (bytes: number) => void,
  ) => Promise<Uint8Array<ArrayBuffer>>;
  /** The system's page for the permission, with the user's answer. */
  askPermission: () => Promise<boolean>;
  showInstaller: (file: string) => void;
}

const DEFAULTS: Settings = {
  load: () => null,
  save: () => undefined,
  receive: async () => {
    throw new Error('No network');
  },
  askPermission: async () => true,
  showInstaller: () => undefined,
};
const INSTALLED = { versionCode: 10210, versionName: '1.2.10' };

let settings = DEFAULTS;
let installed = INSTALLED;
let download: AbortController | null = null;
const downloaded = new Map<string, string>();
const handedOver: string[] = [];

const { api, controls } = controlled<AppUpdaterModule>({
  getInstalledVersion: async () => installed,
  async download(url, sha256, size, file) {
    const mine = new AbortController();
    download = mine;
    try {
      const content = await settings.receive(url, mine.signal, (received) =>
        progress({ received, total: size }),
      );
      // `receive` may ignore the signal and deliver after all; an aborted download must still not
      // count as done.
      if (mine.signal.aborted) throw failure('CANCELLED');
      if ((await digestOf(content)) !== sha256) throw failure('CHECKSUM_MISMATCH');
    } catch (error) {
      // Whatever error the abort caused, the caller sees CANCELLED; without an abort the error
      // passes unchanged, such as CHECKSUM_MISMATCH.
      throw mine.signal.aborted ? failure('CANCELLED') : error;
    } finally {
      // A newer download may have taken the place meanwhile. Clearing it here would leave `cancel`
      // nothing to abort.
      if (download === mine) download = null;
    }
    const path = `/packages/${file}`;
    downloaded.set(path, file);
    return path;
  },
  canInstallPackages: async () => settings.load() === 'allowed',
  async install(path) {
    const file = downloaded.get(path);
    if (!file) throw failure('INVALID_PACKAGE');
    handedOver.push(file);
    settings.showInstaller(file);
  },
  async cancel() {
    download?.abort();
  },
  async openInstallPermissionSettings() {
    world.appState.set('background');
    if (await settings.askPermission()) settings.save('allowed');
    world.appState.set('active');
  },
});

function progress(payload: UpdateProgress): void {
  world.nativeEvents.emit({ name: UPDATE_PROGRESS_EVENT, payload });
}

function failure(code: string): Error {
  return Object.assign(new Error(code), { code });
}

async function digestOf(content: Uint8Array<ArrayBuffer>): Promise<string> {
  const digest = await globalThis.crypto.subtle.digest('SHA-256', content);
  // Two digits for each byte: 10 gives "0a", not "a", so the text always has 64 characters. The
  // letters are lower case, and the comparison in `download` is exact, so the expected sum must be
  // too.
  return [...new Uint8Array(digest)].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** Fetches and checks packages as a device does; its system's installer only takes note of them. */
export const simulatedUpdater = {
  module: api,
  controls,
  configure(change: Partial<Settings>): void {
    settings = { ...settings, ...change };
  },
  /** The packages that reached the system's installer. */
  handedOver: () => handedOver,
  setInstalled(versionCode: number, versionName: string): void {
    installed = { versionCode, versionName };
  },
  /** The next call of an operation fails with this code. */
  refuseNext(operation: keyof AppUpdaterModule, code?: string): void {
    controls.failNext(operation, code ? failure(code) : undefined);
  },
  progress,
  reset(): void {
    let permission: string | null = null;
    // The defaults forget what is saved. This pair shares a variable made anew at each reset, so a
    // granted permission lasts until the next one.
    settings = { ...DEFAULTS, load: () => permission, save: (text) => void (permission = text) };
    installed = INSTALLED;
    download?.abort();
    downloaded.clear();
    // Emptied in place, since `handedOver()` gives out this very array.
    handedOver.length = 0;
    controls.reset();
  },
};
