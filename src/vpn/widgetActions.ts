import { afterInteractions } from '@/tools/afterInteractions';
import { delay } from '@/tools/withTimeout';
import { appEvents } from '@/core/events';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { automaticLocation } from '@/core/storedChoices';
import { appState } from '@/platform/appState';
import { inTime } from '@/platform/appState/inTime';
import { onReturn } from '@/platform/appState/onReturn';
import { BackgroundSyncNativeModule } from '@/platform/backgroundSync';
import { grantSecondTry, trust } from './destination';
import { readVpnAccess, requestVpnPermissionBeforeConnect } from './gates';
import { ignoreFailure, settled } from './steps';
import type { VPNState } from './types';
import { vpnMachine } from './vpnMachine';
import { offeredLocations } from './widget';

export interface WidgetVpnAction {
  action: 'connect' | 'disconnect';
  /** A location id, or "auto". */
  locationId?: string;
}

const MAX_TRIES = 12;
const TRY_EVERY_MS = 400;
const FIRST_FLUSH_DELAY_MS = 8000;

let newestRequest = 0;

/** Carries out the widget's requests: those that come as links and those that waited for the application. */
export function installWidgetVpnBridge(): () => void {
  let isReady = false;
  // The widget was pressed before the application started, so whatever the user does from here on is newer.
  const isOutdated = watchForRequests();
  let callOffFirst = () => {};
  const start = afterInteractions(() => {
    callOffFirst = inTime(FIRST_FLUSH_DELAY_MS, () => {
      isReady = true;
      void flushPendingWidgetAction(isOutdated);
    });
  });
  const removers = [
    appEvents.on('ZavoruzAzuDeepLink', (link) => ignoreFailure(followLink(link))),
    onReturn(() => {
      if (isReady) void flushPendingWidgetAction();
    }),
  ];
  return () => {
    start.cancel();
    callOffFirst();
    for (const remove of removers) remove();
  };
}

async function followLink({ action, locationId }: WidgetVpnAction): Promise<void> {
  if (action === 'disconnect') return executeWidgetVpnAction(action);
  if (action !== 'connect') return;
  const isOvertaken = becomeNewest();
  const id =
    locationId || (await storage.getString(APP_STORAGE_KEYS.deepLinkConnectLocationId).catch(() => null));
  if (!isOvertaken()) await executeWidgetVpnAction(action, id || undefined);
}

/** Carries out what the user asked of the widget while the application wasn't running. Never fails. */
export async function flushPendingWidgetAction(isOutdated = watchForRequests()): Promise<void> {
  try {
    const pending = await BackgroundSyncNativeModule?.consumePendingWidgetAction?.();
    if (!pending?.action || isOutdated()) return;
    const action = pending.action === 'disconnect' ? 'disconnect' : 'connect';
    const id = typeof pending.locationId === 'string' && pending.locationId ? pending.locationId : undefined;
    if (action === 'connect' && id && id !== 'auto') {
      // The home screen selects it when it opens.
      ignoreFailure(storage.setString(APP_STORAGE_KEYS.deepLinkConnectLocationId, id));
    }
    await executeWidgetVpnAction(action, id);
  } catch {
    // The user sees in the widget that nothing has changed.
  }
}

/**
 * Does what the widget asks. A connect waits a few seconds for the machine and the session to be ready;
 * it gives up as soon as the user asks for something else.
 */
export async function executeWidgetVpnAction(
  action: WidgetVpnAction['action'],
  locationId?: string,
): Promise<void> {
  const isOvertaken = becomeNewest();
  if (action === 'disconnect') return vpnMachine.disconnect();
  // Right after a start only the native side knows that a tunnel is up.
  if (!vpnMachine.getSnapshot().isTunnelKnown) await settled(vpnMachine.syncWithNativeTunnelState());
  for (let tries = 0; tries < MAX_TRIES && !isOvertaken(); tries++) {
    const { state, isStarting } = vpnMachine.getSnapshot();
    if (state === 'connected') return;
    const isLeaving = state === 'disconnecting' && !isStarting;
    if (state === 'idle' || state === 'error' || isLeaving) {
      // The machine itself finds out whether a plan that has run out was renewed, and waits for a busy store.
      if ((await readVpnAccess()) !== 'refused') return connectTo(locationId, isOvertaken);
    }
    await nextMove(state);
  }
}

/** While the application isn't in front no timer runs: then only a change of the connection ends the wait. */
async function nextMove(from: VPNState): Promise<void> {
  let unsubscribe = () => {};
  const moved = new Promise<void>((resolve) => {
    unsubscribe = vpnMachine.subscribe(({ state }) => {
      if (state !== from) resolve();
    });
  });
  await Promise.race([moved, delay(TRY_EVERY_MS)]);
  unsubscribe();
}

async function connectTo(locationId: string | undefined, isOvertaken: () => boolean): Promise<void> {
  if (isOvertaken() || !(await isPermitted()) || isOvertaken()) return;
  if (locationId) {
    await automaticLocation.write(locationId === 'auto').catch(() => undefined);
    // A choice by hand: the tunnel no longer goes back to where it was before the network changed.
    await storage.remove(APP_STORAGE_KEYS.networkSwitchOriginLocationId).catch(() => undefined);
  }
  const picked = (await offeredLocations()).find(({ id }) => id === locationId);
  if (isOvertaken()) return;
  if (picked) {
    trust(picked);
    grantSecondTry();
    ignoreFailure(storage.setSelectedLocation(picked));
  }
  await vpnMachine.connect(picked);
}

/** Out of sight, the system's question can't be asked; the machine waits for the user there. */
async function isPermitted(): Promise<boolean> {
  if (appState.current() !== 'active') return true;
  // Its dialog may have been covered by another one, and nobody have answered.
  return (
    ((await requestVpnPermissionBeforeConnect()) ?? (await requestVpnPermissionBeforeConnect())) === true
  );
}

/** Makes the caller the newest request; the result tells whether a newer one has come. */
function becomeNewest(): () => boolean {
  newestRequest += 1;
  return watchForRequests();
}

/** The result tells whether the user has asked for something since, here or on a screen. */
function watchForRequests(): () => boolean {
  const mine = newestRequest;
  const intent = vpnMachine.getConnectionIntentVersion();
  const isSameSession = storage.sameSession();
  return () => {
    if (newestRequest !== mine) return true;
    // A change of account disconnects too, which says nothing about this request.
    return vpnMachine.getConnectionIntentVersion() !== intent && isSameSession();
  };
}
