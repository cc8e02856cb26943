import { useLayoutEffect, useState, type ReactNode } from 'react';
import {
  acceptPrivacyDisclosure,
  hasAcceptedPrivacyDisclosure,
  setTelemetryConsent,
} from '@/core/telemetryConsent';
import { deviceInfo } from '@/platform/deviceInfo';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { InterimView } from './BootSplashGate';
import { HomeConnectionPreview } from '@/screens/home/HomeConnectionPreview';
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
  const [storeFailed, setStoreFailed] = useState(false);
  const { busy, run } = useOneAtATime();

  // Read as early as possible, before the first paint: the whole start waits for the answer.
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
    setStoreFailed(false);
    try {
      await acceptPrivacyDisclosure(analytics);
      void setTelemetryConsent(analytics);
      setPhase('accepted-now');
    } catch {
      setStoreFailed(true);
    }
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
      <PrivacyNotice
        visible={phase === 'notice'}
        busy={busy}
        storeFailed={storeFailed}
        onAccept={(analytics) => void run(() => accept(analytics))}
      />
    </>
  );
}
