import { autoFailover, localNetworkAccess, networkSwitch, useStoredChoice } from '@/core/storedChoices';
import type { Translate } from '@/i18n/useTranslation';
import { navigateMainTab } from '@/navigation/navigate';
import { showAlert } from '@/platform/alerts';
import { VPNNativeModule } from '@/platform/vpnModule';
import { reconnectInPlace } from '@/vpn/reconnectInPlace';
import { vpnMachine } from '@/vpn/vpnMachine';
import { quietly } from '@/tools/quietly';

/**
 * How the tunnel behaves. Each choice holds at once, even if it can't be stored. The engine is told again at each
 * connect, so a failure to tell it now is made good then.
 */
export function useConnectionSwitches(t: Translate) {
  const localNetwork = useStoredChoice(localNetworkAccess);
  const failover = useStoredChoice(autoFailover);
  const following = useStoredChoice(networkSwitch);
  return {
    localNetwork: {
      ...localNetwork,
      choose(on: boolean) {
        localNetwork.choose(on);
        void quietly(() => VPNNativeModule?.setLocalNetworkAccess?.(on));
        if (vpnMachine.getSnapshot().state === 'connected') offerReconnect(t);
      },
    },
    autoFailover: {
      ...failover,
      choose(on: boolean) {
        failover.choose(on);
        void quietly(() => VPNNativeModule?.setAutoFailover?.(on));
      },
    },
    networkSwitch: following,
  };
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
