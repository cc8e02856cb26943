import { autoFailover, localNetworkAccess, networkSwitch, useStoredChoice } from '@/core/storedChoices';
import type { Translate } from '@/i18n/useTranslation';
import { navigateMainTab } from '@/navigation/navigate';
import { showAlert } from '@/platform/alerts';
import { VPNNativeModule } from '@/platform/vpnModule';
import { reconnectInPlace } from '@/vpn/reconnectInPlace';
import { vpnMachine } from '@/vpn/vpnMachine';

/** How the tunnel behaves. Each choice holds at once, even if it can't be stored. */
export function useConnectionSwitches(t: Translate) {
  const localNetwork = useStoredChoice(localNetworkAccess);
  const failover = useStoredChoice(autoFailover);
  const following = useStoredChoice(networkSwitch);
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
      ...failover,
      choose(on: boolean) {
        failover.choose(on);
        void tellEngine(() => VPNNativeModule?.setAutoFailover?.(on));
      },
    },
    networkSwitch: following,
  };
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

/** After a failure, leads to the home tab, which says why. */
async function reconnect(): Promise<void> {
  if (!(await reconnectInPlace(vpnMachine))) navigateMainTab('Home');
}
