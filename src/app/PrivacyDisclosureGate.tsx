import { useLayoutEffect, useRef, useState, type ReactNode } from 'react';
import {
  acceptPrivacyDisclosure,
  hasAcceptedPrivacyDisclosure,
  setTelemetryConsent,
} from '@/core/telemetryConsent';
import { deviceInfo } from '@/platform/deviceInfo';
import { InterimView } from './BootSplashGate';
import { HomeConnectionPreview } from './HomeConnectionPreview';
import { LaunchScreen } from './LaunchScreen';
import { PrivacyNotice } from './PrivacyNotice';

interface PrivacyDisclosureGateProps {
  /** Called once the notice is accepted; the flag tells that it was in this run, under the home tab's picture. */
  children: (keepHomeVisibleWhileLoading: boolean) => ReactNode;
}

type Phase = 'undetermined' | 'notice' | 'accepted' | 'accepted-now';

/** Nothing that concerns an account, the backend or the tunnel exists before the user has read the notice. */
export function PrivacyDisclosureGate({ children }: PrivacyDisclosureGateProps) {
  const [phase, setPhase] = useState<Phase>('undetermined');
  const [busy, setBusy] = useState(false);
  const [storeFailed, setStoreFailed] = useState(false);
  const accepting = useRef(false);

  // Asked before anything is painted: the whole start waits for the answer.
  useLayoutEffect(() => {
    let mounted = true;
    hasAcceptedPrivacyDisclosure()
      .catch(() => false)
      .then((accepted) => {
        if (mounted) setPhase(accepted ? 'accepted' : 'notice');
      });
    return () => {
      mounted = false;
    };
  }, []);

  const accept = async (analytics: boolean) => {
    if (accepting.current) return;
    accepting.current = true;
    setBusy(true);
    setStoreFailed(false);
    try {
      await acceptPrivacyDisclosure(analytics);
      void setTelemetryConsent(analytics);
      setPhase('accepted-now');
    } catch {
      setStoreFailed(true);
    }
    setBusy(false);
    accepting.current = false;
  };

  const behind = deviceInfo.isTV ? <LaunchScreen /> : <HomeConnectionPreview />;
  return (
    <>
      {phase === 'accepted' || phase === 'accepted-now' ? (
        children(phase === 'accepted-now')
      ) : phase === 'undetermined' ? (
        <InterimView>{behind}</InterimView>
      ) : (
        behind
      )}
      <PrivacyNotice visible={phase === 'notice'} busy={busy} storeFailed={storeFailed} onAccept={accept} />
    </>
  );
}
