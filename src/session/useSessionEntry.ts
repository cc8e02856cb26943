import { SessionChanged } from './accountChange';
import { enterSession, type SessionGrantAnswer } from './enterSession';
import { useAuth } from './useAuth';

/** After "overtaken" somebody else's sign-in or logout has the word, and the screen says nothing. */
export type SessionEntry = 'entered' | 'failed' | 'overtaken';

/** Enters the session that a sign-in brought. */
export function useSessionEntry() {
  const session = useAuth();
  return async (answer: SessionGrantAnswer): Promise<SessionEntry> => {
    try {
      await enterSession(session, answer);
      return 'entered';
    } catch (error) {
      return error instanceof SessionChanged ? 'overtaken' : 'failed';
    }
  };
}
