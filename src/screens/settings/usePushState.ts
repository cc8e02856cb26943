import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useRef, useState } from 'react';
import { isPushNotificationsEnabledForUser } from '@/messaging/pushNotifications';
import { appState } from '@/platform/appState';

/**
 * Whether push messages are on; null while nobody knows. Asked anew whenever the user looks: the system's own
 * settings may have changed it.
 */
export function usePushState() {
  const [isOn, setOn] = useState<boolean | null>(null);
  const lastRead = useRef(0);
  const show = useCallback((next: boolean | null) => {
    lastRead.current += 1;
    setOn(next);
  }, []);
  const read = useCallback(async () => {
    const mine = ++lastRead.current;
    const answer = await isPushNotificationsEnabledForUser().catch(() => null);
    // What was shown meanwhile is newer than this answer.
    if (mine === lastRead.current) setOn(answer);
  }, []);
  useFocusEffect(
    useCallback(() => {
      void read();
      const stop = appState.subscribe((state) => {
        if (state === 'active') void read();
      });
      return () => {
        lastRead.current += 1;
        stop();
      };
    }, [read]),
  );
  return { isOn, show };
}
