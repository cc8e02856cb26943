/*
 * Keeps one device list for the life of the screen and updates it on whatever may make it stale:
 * focus, a change of the app's state, a 15-second poll, a failed removal or a changed tunnel. A
 * saved device is put in directly through list.replace. The state read from the list is returned
 * with its devices passed through useRemainingDevices.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';
import { apiService } from '@/api/apiService';
import { getDeviceId } from '@/core/identity';
import { loadCachedDevices, saveCachedDevices } from '@/core/offlineSession';
import { fetchIsOnline } from '@/core/reachability';
import { appState } from '@/platform/appState';
import { useStore } from '@/tools/store';
import { createDeviceList } from './deviceList';
import { onDeviceRemovalFailed, useRemainingDevices } from './removedDevices';
import { onDeviceSaved } from './useDeviceEditor';
import { useTunnelOfThisDevice } from './useTunnelOfThisDevice';

const POLL_EVERY_MS = 15_000;
/** The service learns of a tunnel a moment after this device. */
const AFTER_TUNNEL_MS = 1500;

/** The devices of the account, kept up to date while the tab is in view. */
export function useDeviceList(isOnline: boolean, onRemovalFailed: () => void) {
  const [list] = useState(() =>
    createDeviceList({
      api: apiService,
      cache: { load: loadCachedDevices, save: saveCachedDevices },
      isOnline: fetchIsOnline,
      getInstallationId: getDeviceId,
    }),
  );

  useFocusEffect(
    useCallback(() => {
      list.open();
      const updateInFront = () => {
        if (appState.current() === 'active') list.update();
      };
      const stopFollowing = appState.subscribe(updateInFront);
      // Offline there is no timer, and clearInterval accepts undefined. A change of isOnline makes
      // a new callback, so the focus effect is cleaned up and run again, which also opens the list
      // again.
      const poll = isOnline ? setInterval(updateInFront, POLL_EVERY_MS) : undefined;
      return () => {
        stopFollowing();
        clearInterval(poll);
      };
    }, [list, isOnline]),
  );

  const failRemoval = useEffectEvent(onRemovalFailed);
  useEffect(
    () =>
      onDeviceRemovalFailed(() => {
        failRemoval();
        list.update();
      }),
    [list],
  );

  useEffect(() => onDeviceSaved(list.replace), [list]);

  const pending = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(pending.current), []);
  const tunnel = useTunnelOfThisDevice(() => {
    // A second change within 1.5 seconds restarts the wait, so a short drop and reconnect cause
    // one update, not two.
    clearTimeout(pending.current);
    pending.current = setTimeout(list.update, AFTER_TUNNEL_MS);
  });

  const state = useStore(list);
  return { ...state, devices: useRemainingDevices(state.devices), list, tunnel };
}
