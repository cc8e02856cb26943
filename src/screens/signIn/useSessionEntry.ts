import type { User } from '@/core/records';
import { SessionChanged } from '@/session/accountChange';
import { useAuth } from '@/session/useAuth';

/** What every kind of sign-in brings, as the backend sent it. */
interface SignInAnswer {
  accessToken?: string;
  refreshToken?: string;
  user?: unknown;
  subscription?: unknown;
  role?: string;
}

/** After "overtaken" somebody else's sign-in or logout has the word, and the screen says nothing. */
export type SessionEntry = 'entered' | 'failed' | 'overtaken';

/** Enters the session that a sign-in brought. */
export function useSessionEntry() {
  const { signInWithBackendSession } = useAuth();
  return async ({
    accessToken,
    refreshToken,
    user,
    subscription,
    role,
  }: SignInAnswer): Promise<SessionEntry> => {
    try {
      await signInWithBackendSession(accessToken, user as User | undefined, subscription, {
        guestMode: false,
        role,
        refreshToken,
      });
      return 'entered';
    } catch (error) {
      return error instanceof SessionChanged ? 'overtaken' : 'failed';
    }
  };
}
