import { storage } from '@/core/storage';
import { useAuth } from '@/session/useAuth';
import { useWay } from './useWay';

/** Signs in with Telegram, or adds it to the present account. The user may take minutes to confirm. */
export function useTelegramWay(isBinding: boolean, onSignedIn?: () => void) {
  const { startTelegramLinking } = useAuth();
  const way = useWay();
  return {
    ...way,
    start() {
      void way.run(async () => {
        const isCurrent = storage.sameSession();
        const succeeded = await startTelegramLinking(isBinding ? 'link' : 'login');
        if (!succeeded) {
          // Another sign-in came first: there is nothing left to confirm.
          if (!isCurrent()) return null;
          return isBinding ? 'auth.telegramNotConfirmed' : 'auth.telegramOpenFailed';
        }
        // What was linked shows here; after a sign-in there is nothing left to do.
        if (!isBinding) onSignedIn?.();
        return null;
      });
    },
  };
}
