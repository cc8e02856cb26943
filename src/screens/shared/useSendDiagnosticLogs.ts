import { useTranslation } from '@/i18n/useTranslation';
import { showAlert } from '@/platform/alerts';
import {
  describeManualBundleResult,
  sendManualBundle,
  type BundleSource,
  type ManualBundleResult,
} from '@/telemetry/manualBundle';
import { triggerHaptic } from '@/ui/haptics';
import { useOneAtATime } from '@/ui/useOneAtATime';

interface SendOptions {
  /** Takes the result in place of the usual alert. */
  onResult?: (result: ManualBundleResult) => void;
}

/** A screen's action that sends the logs to support, one send at a time. */
export function useSendDiagnosticLogs(source?: BundleSource, { onResult }: SendOptions = {}) {
  const { t } = useTranslation();
  const { busy, run } = useOneAtATime();

  const sendAndTell = async () => {
    triggerHaptic('light');
    const result = await sendManualBundle(source);
    triggerHaptic(result.ok ? 'success' : 'error');
    if (onResult) return onResult(result);
    const { title, message } = describeManualBundleResult(t, result);
    showAlert(title, message);
  };

  return { sending: busy, send: () => run(sendAndTell) };
}
