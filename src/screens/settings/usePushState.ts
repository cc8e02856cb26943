import { useCallback, useRef, useState } from 'react';
import { isPushNotificationsEnabledForUser } from '@/messaging/pushNotifications';
import { useEachLook } from '@/ui/useEachLook';

/** Whether push messages are on; null while nobody knows. */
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
    // A later read or the user's own choice counts more than this answer.
    if (mine === lastRead.current) setOn(answer);
  }, []);
  useEachLook(read);
  return { isOn, show };
}
