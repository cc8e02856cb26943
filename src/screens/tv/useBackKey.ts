import { useEffect, useEffectEvent } from 'react';
import { backKey } from '@/platform/backKey';

/** The handler answers true when it took the key; otherwise the key leaves the application. */
export function useBackKey(handler: () => boolean): void {
  const handle = useEffectEvent(handler);
  useEffect(() => backKey.subscribe(() => handle()), []);
}
