import { useEffect, useRef, useState } from 'react';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import type { Translate } from '@/i18n/useTranslation';
import { navigateMainTab } from '@/navigation/navigate';
import { showAlert } from '@/platform/alerts';
import { VPNNativeModule } from '@/platform/vpnModule';
import { reconnectInPlace } from '@/vpn/reconnectInPlace';
import { vpnMachine } from '@/vpn/vpnMachine';

/** How the tunnel behaves. Each choice holds at once, even if it can't be stored. */
export function useConnectionSwitches(t: Translate) {
  const localNetwork = useStoredSwitch(APP_STORAGE_KEYS.localNetworkAccessEnabled);
  const autoFailover = useStoredSwitch(APP_STORAGE_KEYS.autoFailoverEnabled);
  const networkSwitch = useStoredSwitch(APP_STORAGE_KEYS.networkSwitchEnabled);
  return {
    localNetwork: {
      ...localNetwork,
      choose(on: boolean) {
        localNetwork.choose(on);
        void tellEngine(() => VPNNativeModule?.setLocalNetworkAccess?.(on));
        if (vpnMachine.getSnapshot().state === 'connected') offerReconnect(t);
      },
    },
    autoFailover: {
      ...autoFailover,
      choose(on: boolean) {
        autoFailover.choose(on);
        void tellEngine(() => VPNNativeModule?.setAutoFailover?.(on));
      },
    },
    networkSwitch,
  };
}

function useStoredSwitch(key: string) {
  const [on, setOn] = useState(true);
  const isChosen = useRef(false);
  useEffect(() => {
    storage.getString(key).then(
      (stored) => {
        if (!isChosen.current) setOn(stored !== 'false');
      },
      () => undefined,
    );
  }, [key]);
  const choose = (next: boolean) => {
    isChosen.current = true;
    setOn(next);
    storage.setString(key, String(next)).catch(() => undefined);
  };
  return { on, choose };
}

/** The engine is told again at each connect, so a failure now is made good then. */
async function tellEngine(call: () => Promise<void> | void): Promise<void> {
  try {
    await call();
  } catch {
    // see above
  }
}

function offerReconnect(t: Translate): void {
  showAlert(t('settings.localNetworkReconnectTitle'), t('settings.localNetworkReconnectBody'), [
    { text: t('common.later'), style: 'cancel' },
    { text: t('settings.reconnect'), onPress: () => void reconnect() },
  ]);
}

/** Why it failed stands on the home tab. */
async function reconnect(): Promise<void> {
  if (!(await reconnectInPlace(vpnMachine))) navigateMainTab('Home');
}
