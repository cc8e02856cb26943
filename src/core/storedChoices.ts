import { useEffect, useRef, useState } from 'react';
import { deviceInfo } from '@/platform/deviceInfo';
import { APP_STORAGE_KEYS, storage } from './storage';

/** An on/off choice that the device remembers. */
export interface StoredChoice {
  /** What holds until the user has chosen. */
  byDefault: boolean;
  /** Fails when the store can't be read. */
  read(): Promise<boolean>;
  /** For work that must go on without the store. */
  readOrDefault(): Promise<boolean>;
  write(on: boolean): Promise<void>;
}

function storedChoice(key: string, byDefault: boolean): StoredChoice {
  const read = async () => {
    const stored = await storage.getString(key);
    return stored === 'true' || (stored !== 'false' && byDefault);
  };
  return {
    byDefault,
    read,
    readOrDefault: () => read().catch(() => byDefault),
    write: (on) => storage.setString(key, String(on)),
  };
}

/** The application chooses the location. On a TV it does so until the user does. */
export const automaticLocation = storedChoice(APP_STORAGE_KEYS.smartLocationMode, deviceInfo.isTV);

/** Printers, speakers and the like stay reachable beside the tunnel. */
export const localNetworkAccess = storedChoice(APP_STORAGE_KEYS.localNetworkAccessEnabled, true);
/** The engine goes to another server when the one in use fails. */
export const autoFailover = storedChoice(APP_STORAGE_KEYS.autoFailoverEnabled, true);
/** The tunnel follows the device between Wi-Fi and the cellular network. */
export const networkSwitch = storedChoice(APP_STORAGE_KEYS.networkSwitchEnabled, true);

/** A choice as a screen shows it. The user's holds at once, even if it can't be stored. */
export function useStoredChoice(choice: StoredChoice) {
  const [on, setOn] = useState(choice.byDefault);
  const isChosen = useRef(false);
  useEffect(() => {
    choice.read().then(
      (stored) => {
        if (!isChosen.current) setOn(stored);
      },
      () => undefined,
    );
  }, [choice]);
  const choose = (next: boolean) => {
    isChosen.current = true;
    setOn(next);
    choice.write(next).catch(() => undefined);
  };
  return { on, choose };
}
