import { useEffect, useRef, useState } from 'react';
import { fetchIsOnline, useNetworkStatus } from '@/core/reachability';
import type { Location, Subscription } from '@/core/records';
import { storage } from '@/core/storage';
import { resolveSubscriptionAccess } from '@/core/subscription';
import type { TextKey } from '@/i18n/textKey';
import { useTrafficBack } from '@/screens/shared/useTrafficBack';
import { isAccountUnknown } from '@/session/placeholders';
import { useAuth } from '@/session/useAuth';
import { createDoubleTapGuard } from '@/tools/doubleTap';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { lookAtTunnel } from '@/vpn/comeBack';
import { connectOrExplain } from '@/vpn/connectOrExplain';
import { readChoice } from '@/vpn/destination';
import { requestVpnPermissionBeforeConnect } from '@/vpn/gates';
import { createLocationChoice } from '@/vpn/locationChoice';
import type { VPNError } from '@/vpn/types';
import { useReconnectScheduled, useVpnSession } from '@/vpn/useVpn';
import { vpnMachine } from '@/vpn/vpnMachine';
import { describeTvSession } from './sessionTexts';

export type TvSessionControls = ReturnType<typeof useTvSession>;

/** What a signed-in TV knows and can do. One action runs at a time; what came of it stands until the next. */
export function useTvSession() {
  const session = useAuth();
  const vpn = useVpnSession();
  const isReconnecting = useReconnectScheduled();
  const isOnline = useNetworkStatus();
  const { busy, run } = useOneAtATime();
  const [errorKey, setErrorKey] = useState<TextKey | null>(null);
  const [selected, setSelected] = useState<Location | null>(null);
  /** The subscription with which the service has refused a connect; the next answer brings another. */
  const [refused, setRefused] = useState<Subscription | null>(null);
  const attempts = useRef(0);
  const [guard] = useState(createDoubleTapGuard);

  useEffect(() => {
    void readChoice().then(setSelected);
  }, []);

  const access = resolveSubscriptionAccess(session.subscription);
  const isTrafficBack = useTrafficBack(session.subscription);
  const isRefused = refused !== null && refused === session.subscription;
  const { isConnected, isDisconnecting } = vpn;
  const isSettingUp = !isConnected && !isDisconnecting && (vpn.isBusy || isReconnecting);

  /** The work's result says what went wrong, as a translation key. */
  const perform = (work: (isSameSession: () => boolean) => Promise<TextKey | null>) =>
    void run(async () => {
      const isSameSession = storage.sameSession();
      setErrorKey(null);
      const failure = await work(isSameSession).catch((): TextKey => 'common.checkConnection');
      if (isSameSession()) setErrorKey(failure);
    });

  const toggle = () => {
    if (guard.isSecondTap()) return;
    perform(async (isSameSession) => {
      const attempt = ++attempts.current;
      if (isConnected || isSettingUp) {
        guard.noteAction();
        await vpn.disconnect();
        return null;
      }
      // While the tunnel's state is unknown, a press only finds it out. Where that fails, it connects all the same.
      if (!vpn.isKnown && (await lookAtTunnel()).isTunnelKnown) {
        guard.noteAction();
        return null;
      }
      const isGranted = await requestVpnPermissionBeforeConnect();
      if (!isSameSession()) return null;
      if (!isGranted) return 'vpnErrors.permissionDenied';
      guard.noteAction();
      // Not waited for, so that another press can call it off. Most failures are told by the machine's own state.
      void connectOrExplain(selected).then((refusal) => {
        // A missing slot is told for as long as it is missing, whoever finds that out.
        const isForAccess = refusal === 'vpnErrors.accessNotActive';
        if (isForAccess && attempts.current === attempt && isSameSession()) setRefused(session.subscription);
      });
      return null;
    });
  };

  /** Null leaves the choice to the application. `leave` is called once it is kept. */
  const choose = (location: Location | null, leave: () => void) =>
    perform(async (isSameSession) => {
      const { choose: keep } = createLocationChoice({ storage, vpn: vpnMachine });
      const isKept = await keep(location, {
        wasAutomatic: selected === null,
        leave() {
          if (!isSameSession()) return;
          setSelected(location);
          leave();
        },
      });
      return isKept ? null : 'common.tryLater';
    });

  const refresh = () =>
    perform(async () => {
      if (!(await fetchIsOnline())) return 'common.checkConnection';
      await session.deviceLimitBlocker?.refresh();
      const isRead = await session.refreshSubscription({ force: true });
      return isRead ? null : 'common.checkConnection';
    });

  const logout = () =>
    perform(async () => {
      await session.logout();
      return null;
    });

  return {
    busy,
    errorKey,
    /** For a change of panel: the error belongs to the one that is left. */
    forgetError: () => setErrorKey(null),
    access,
    isConnected,
    /** Where the tunnel leads, or will lead; null leaves it to the application. */
    location: isConnected ? (vpn.location ?? selected) : selected,
    selected,
    /** The tunnel is on its way up or down. */
    isChanging: isSettingUp || isDisconnecting,
    texts: describeTvSession({
      access,
      isToRenew: isRefused || (!access.canConnect && !isTrafficBack),
      isSyncPending: isAccountUnknown(session),
      isOnline,
      hasDeviceLimit: session.deviceLimitBlocker !== null,
      isKnown: vpn.isKnown,
      isConnected,
      isSettingUp,
      isDisconnecting,
      failure: vpn.hasError ? failureText(vpn.error) : null,
    }),
    toggle,
    choose,
    refresh,
    logout,
  };
}

/** Another location, as after other failures, helps nobody whose access has ended. */
const failureText = (error: VPNError | null): TextKey =>
  error?.code === 'ACCESS_NOT_ACTIVE' ? 'tv.renewOnPhone' : 'tv.connectFailed';
