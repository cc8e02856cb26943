import { getLocationTitle } from '@/servers/countries';
import type { Location } from '@/core/records';
import type { TextKey } from '@/i18n/textKey';
import type { Translate } from '@/i18n/useTranslation';

interface ConnectionFacts {
  /** Whether the tunnel has been asked; until then nothing is claimed about it. */
  isKnown: boolean;
  isBusy: boolean;
  isConnected: boolean;
  isDisconnecting: boolean;
  /** The machine has set itself a time for another try. */
  isReconnectScheduled: boolean;
  /** A press waits for the first location. */
  isWaiting: boolean;
  /** A press waits for the answers to the system's questions. */
  isAsking: boolean;
  /** False when the connected device has no network under the tunnel. */
  hasNetwork: boolean;
  /** Whether the device has a network to connect over. */
  isOnline: boolean;
  hasVpnAccess: boolean;
  isAutomatic: boolean;
  /** The last attempt failed. An error below the toggle says why, so the subtitle stays empty. */
  hasError: boolean;
  /** The first location is being looked for; a press waits for it. */
  isChoosing: boolean;
  location: Location | null;
}

type Tone = 'good' | 'warn' | 'ink' | 'inkDim';

export interface ConnectionView {
  display: 'on' | 'connecting' | 'off';
  isReconnectPending: boolean;
  /** On the way to a connection, also while a reconnect waits for its time. */
  isSettingUp: boolean;
  status: string;
  statusTone: Tone;
  dotTone: Tone;
  subtitle: string;
  hint: string;
}

/** What the home tab says about the connection. */
export function describeConnection(facts: ConnectionFacts, t: Translate): ConnectionView {
  const { isBusy, isConnected, isDisconnecting, isWaiting, hasNetwork } = facts;
  const isReconnectPending = facts.isReconnectScheduled && !isConnected && !isBusy && !isDisconnecting;
  const common = {
    isReconnectPending,
    isSettingUp: isReconnectPending || isWaiting || (isBusy && !isConnected && !isDisconnecting),
  };
  if (!facts.isKnown && !isBusy) {
    return {
      ...common,
      display: 'connecting',
      status: t('common.wait'),
      statusTone: 'inkDim',
      dotTone: 'inkDim',
      subtitle: '',
      hint: '',
    };
  }
  if (isBusy || isDisconnecting || isReconnectPending || isWaiting) {
    const way = isDisconnecting ? 'disconnecting' : isReconnectPending ? 'reconnecting' : 'connecting';
    return {
      ...common,
      display: 'connecting',
      status: t(`home.${way}`),
      statusTone: 'warn',
      dotTone: 'warn',
      // While the tunnel is taken down, the status alone says enough.
      subtitle: isDisconnecting ? '' : t(facts.isOnline ? 'home.establishingTunnel' : 'home.offlineSub'),
      hint: t(isDisconnecting || isWaiting ? 'common.wait' : 'home.tapToCancel'),
    };
  }
  if (isConnected) {
    return {
      ...common,
      display: 'on',
      status: t(hasNetwork ? 'home.protected' : 'common.offlineMode'),
      statusTone: 'good',
      dotTone: hasNetwork ? 'good' : 'warn',
      subtitle: hasNetwork ? describeServer(facts.location, t) : t('home.vpnWaitingForNetwork'),
      hint: t('home.tapToDisconnect'),
    };
  }
  return {
    ...common,
    display: 'off',
    status: t('home.unprotected'),
    statusTone: 'ink',
    dotTone: 'inkDim',
    subtitle: describeNextConnect(facts, t),
    hint: t(hintForNextConnect(facts)),
  };
}

function hintForNextConnect({ isAsking, isOnline, hasError }: ConnectionFacts): TextKey {
  if (isAsking) return 'common.wait';
  return isOnline || hasError ? 'home.tapToConnect' : 'common.checkConnection';
}

function describeServer(location: Location | null, t: Translate): string {
  return [
    location ? getLocationTitle(location) : t('common.server'),
    location?.isLte && t('locations.lteLocation'),
    location?.ping !== undefined && `${location.ping} ${t('common.ms')}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

function describeNextConnect(facts: ConnectionFacts, t: Translate): string {
  const { isOnline, hasVpnAccess, isAutomatic, location } = facts;
  // Without a network, "Ready to connect" would be untrue.
  if (!isOnline) return t('home.offlineSub');
  if (facts.hasError || facts.isAsking) return '';
  if (!hasVpnAccess) return t('home.choosePlanToConnect');
  if (isAutomatic) return t('locations.autoFastestSub');
  if (!location && !facts.isChoosing) return t('home.chooseLocationBelow');
  return [location?.isLte && t('locations.lteLocation'), t('home.readyToConnect')]
    .filter(Boolean)
    .join(' · ');
}
