import { useEffect, useEffectEvent, useRef } from 'react';
import { storage } from '@/core/storage';
import { useAuth } from '@/session/useAuth';

/** Calls back when somebody has signed in while the screen was open, such as by a link. */
export function useOvertaken(onOvertaken: () => void): void {
  const { user } = useAuth();
  const epoch = useRef(storage.getSessionEpoch());
  const followSession = useEffectEvent(() => {
    if (epoch.current === storage.getSessionEpoch()) return;
    epoch.current = storage.getSessionEpoch();
    onOvertaken();
  });
  useEffect(() => followSession(), [user]);
}
