import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { VPNNativeModule } from '@/platform/vpnModule';

/** Whether the system lets the application work in the background; asked anew whenever the screen is shown. */
export function useBatteryExemption() {
  const [isExempt, setExempt] = useState(true);
  const read = useCallback(async () => {
    try {
      const answer = await VPNNativeModule?.isIgnoringBatteryOptimizations?.();
      if (answer !== undefined) setExempt(Boolean(answer));
    } catch {
      // what was known stays
    }
  }, []);
  useFocusEffect(
    useCallback(() => {
      void read();
    }, [read]),
  );
  const ask = async () => {
    try {
      await VPNNativeModule?.requestIgnoreBatteryOptimizations?.();
    } catch {
      // the row stays for another try
    }
  };
  return { isExempt, ask };
}
