/*
 * Wires the simulated updater to what a browser offers: localStorage for its state, alerts for the
 * system's dialogs and `fetch` for the package. This happens as soon as the module is loaded.
 */
import { showAlert } from '../alerts';
import { PlayDistributionNativeModule } from '../playDistribution';
import { simulatedUpdater } from '../simulated/updater';
import { clientName } from '../web/client';
import type { AppUpdaterModule } from './types';

export * from './types';

/**
 * The client's name is part of the key, so that clients with different names on one origin keep
 * separate states.
 */
const KEPT = `corvath-${clientName()}:updater`;

simulatedUpdater.configure({
  load: () => localStorage.getItem(KEPT),
  save: (text) => localStorage.setItem(KEPT, text),
  receive: receivePackage,
  askPermission: () =>
    new Promise((resolve) => {
      showAlert('Install unknown apps', 'Allow Corvath VPN to install apps from this source?', [
        { text: 'Don’t allow', style: 'cancel', onPress: () => resolve(false) },
        { text: 'Allow from this source', onPress: () => resolve(true) },
      ]);
    }),
  showInstaller: (file) =>
    showAlert('Package installer', `A phone would now install ${file} and start it. A browser can’t.`),
});

/**
 * Where the Play distribution module exists, the application has no updater of its own.
 */
export const AppUpdaterNativeModule: AppUpdaterModule | undefined = PlayDistributionNativeModule
  ? undefined
  : simulatedUpdater.module;

async function receivePackage(
  url: string,
  signal: AbortSignal,
  onReceived: (bytes: number) => void,
): Promise<Uint8Array<ArrayBuffer>> {
  const response = await fetch(url, { signal, cache: 'no-store' });
  if (!response.ok || !response.body) throw new Error(`The package can't be had: ${response.status}`);
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  // A running total: pieces of 3 and 5 bytes are reported as 3, then 8.
  let received = 0;
  const reader = response.body.getReader();
  for (let read = await reader.read(); !read.done; read = await reader.read()) {
    pieces.push(read.value);
    received += read.value.length;
    onReceived(received);
  }
  return new Uint8Array(await new Blob(pieces).arrayBuffer());
}
