import { useRef, useState } from 'react';
import { useTranslation } from '@/i18n/useTranslation';
import { showAlert } from '@/platform/alerts';
import {
  describeManualBundleResult,
  sendManualBundle,
  type BundleSource,
  type ManualBundleResult,
} from '@/telemetry/manualBundle';
import { triggerHaptic } from './haptics';

interface SendOptions {
  /** Takes the result in place of the usual alert. */
  onResult?: (result: ManualBundleResult) => void;
}

/** A screen's action that sends the logs to support, one send at a time. */
export function useSendDiagnosticLogs(source?: BundleSource, { onResult }: SendOptions = {}) {
  const { t } = useTranslation();
  const [sending, setSending] = useState(false);
  // A second tap may come before the screen has been drawn anew.
  const running = useRef(false);

  const sendAndTell = async () => {
    triggerHaptic('light');
    const result = await sendManualBundle(source);
    triggerHaptic(result.ok ? 'success' : 'error');
    if (onResult) return onResult(result);
    const { title, message } = describeManualBundleResult(t, result);
    showAlert(title, message);
  };

  const send = async () => {
    if (running.current) return;
    running.current = true;
    setSending(true);
    await sendAndTell().finally(() => {
      running.current = false;
      setSending(false);
    });
  };

  return { sending, send };
}
