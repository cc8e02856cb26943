import { useEffect, useEffectEvent, useRef } from 'react';
import type { Device } from '@/core/records';

/** Tells when the list has gained a device since the moment from which one is awaited. */
export function useNewDevice(devices: readonly Device[], isAwaited: boolean, onCome: () => void): void {
  const known = useRef<Set<string>>(null);
  const come = useEffectEvent(onCome);
  useEffect(() => {
    if (!isAwaited) known.current = null;
    else known.current ??= new Set(devices.map(({ id }) => id));
    if (known.current && devices.some(({ id }) => !known.current!.has(id))) come();
  }, [devices, isAwaited]);
}
