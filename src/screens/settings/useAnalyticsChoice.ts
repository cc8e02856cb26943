/*
 * Backs the analytics switch: it starts with the consent known at once, takes over the loaded one
 * when that arrives, and passes presses on to the service.
 */
import { useEffect, useRef, useState } from 'react';
import { hydrateTelemetryConsent, isTelemetryEnabled } from '@/core/telemetryConsent';
import { analyticsService } from '@/telemetry/analyticsService';

export function useAnalyticsChoice() {
  const [on, setOn] = useState(isTelemetryEnabled);
  const isChosen = useRef(false);
  useEffect(() => {
    void hydrateTelemetryConsent().then((consent) => {
      // Loading may finish after a press and must not undo it.
      if (!isChosen.current) setOn(consent);
    });
  }, []);
  const choose = (next: boolean) => {
    isChosen.current = true;
    setOn(next);
    // What is in force counts, not what was pressed.
    analyticsService.setEnabled(next).catch(() => setOn(isTelemetryEnabled()));
  };
  return { on, choose };
}
