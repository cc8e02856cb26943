/*
 * Gets an identity token from Apple, exchanges it at the backend and enters the session that comes
 * back. The caller learns only whether the user is in and which text to show. The session check
 * made at the start is repeated after both the Apple step and the exchange, so a late result
 * cannot replace a newer account.
 */
import { apiService } from '@/api/apiService';
import { storage } from '@/core/storage';
import type { TextKey } from '@/i18n/textKey';
import { signInWithApple, socialAuthErrorKey } from '@/session/socialSignIn';
import { useSessionEntry } from '@/session/useSessionEntry';

interface AppleOutcome {
  entered: boolean;
  /** The text to show, if any. */
  errorKey: TextKey | null;
}

const SILENT: AppleOutcome = { entered: false, errorKey: null };

/** Signs in with Apple; says nothing when the user cancelled or the account changed meanwhile. */
export function useAppleSignIn() {
  const enterSession = useSessionEntry();
  return async (): Promise<AppleOutcome> => {
    const isCurrent = storage.sameSession();
    try {
      const { provider, identityToken, email, name } = await signInWithApple();
      if (!isCurrent()) return SILENT;
      const answer = await apiService.authSocial(provider, identityToken, email, name);
      if (!isCurrent()) return SILENT;
      if (!answer.success) {
        return {
          entered: false,
          errorKey: answer.unanswered ? 'common.networkError' : 'auth.appleSignInError',
        };
      }
      const entry = await enterSession(answer.data);
      // The entry itself reports a change of account, so isCurrent is not asked again here.
      if (entry === 'overtaken') return SILENT;
      return { entered: entry === 'entered', errorKey: entry === 'failed' ? 'auth.appleSignInError' : null };
    } catch (error) {
      // An error that belongs to a session already replaced is dropped.
      return isCurrent() ? { entered: false, errorKey: socialAuthErrorKey(error) } : SILENT;
    }
  };
}
