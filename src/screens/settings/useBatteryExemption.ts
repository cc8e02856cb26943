import { useCallback, useState } from 'react';
import { VPNNativeModule } from '@/platform/vpnModule';
import { useEachLook } from '@/ui/useEachLook';

/** Whether the system lets the application work in the background. */
export function useBatteryExemption() {
  const [isExempt, setExempt] = useState(true);
  const read = useCallback(async () => {
    try {
      const answer = await VPNNativeModule?.isIgnoringBatteryOptimizations?.();
      if (answer !== undefined) setExempt(Boolean(answer));
    } catch {
      // The last known answer stays.
    }
  }, []);
  useEachLook(read);
  const ask = async () => {
    try {
      await VPNNativeModule?.requestIgnoreBatteryOptimizations?.();
    } catch {
      // the row stays for another try
    }
  };
  return { isExempt, ask };
}
