/*
 * Offers an emailed code, Telegram, Apple and a free guest start, all through the one run of
 * useRequest, so they share a busy state and a notice. Email has two steps, told apart by sentTo:
 * sendCode fills it and verifyCode uses it. Email, Apple and guest work call resetToMain on
 * success, and useOvertaken does so when the session changes by other means.
 */
import { useState } from 'react';
import { apiService } from '@/api/apiService';
import { SUPPORT_TELEGRAM_URL } from '@/core/config';
import { forgetAwaitedSignIn, keepAwaitedSignIn } from '@/core/awaitedSignIn';
import { normalizeEmail } from '@/core/emailAddress';
import { openExternal } from '@/core/openExternal';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { showAlert } from '@/platform/alerts';
import { classifyEmailLoginError, emailLoginErrorKey } from '@/session/signInErrors';
import { useAuth } from '@/session/useAuth';
import { useSessionEntry } from '@/session/useSessionEntry';
import { resetToMain } from './afterSignIn';
import { useAppleSignIn } from './useAppleSignIn';
import { useAwaitedGuest } from './useAwaitedGuest';
import { useAwaitedSignIn } from './useAwaitedSignIn';
import { useRequest, type RequestNotice } from './useRequest';
import { useOvertaken } from './useOvertaken';

/** Everything that the welcome screen does. */
export function useWelcome(initialEmail: string) {
  const { t } = useTranslation();
  const { startTelegramLinking, startGuestTrial } = useAuth();
  const enterSession = useSessionEntry();
  const signInWithApple = useAppleSignIn();
  // run and say stay inside; the rest, such as busy and notice, goes to the screen as it is.
  const { run, say, ...request } = useRequest();
  const [email, setEmail] = useState(initialEmail);
  /** The address that a code is on its way to: its presence is the second step. */
  const [sentTo, setSentTo] = useState<string | null>(null);
  const [code, setCode] = useState('');

  useOvertaken(resetToMain);
  useAwaitedSignIn(({ address, challengeId }) => {
    // A checkout asks for the sign-in to one address alone.
    if (!address || challengeId || (initialEmail && initialEmail !== address)) return;
    setEmail(address);
    setSentTo(address);
  });

  const error = (key: TextKey): RequestNotice => ({ type: 'error', text: t(key) });

  const sendCode = () => {
    const address = normalizeEmail(email);
    // Only an empty address is stopped here; a malformed one is left to the backend to refuse.
    if (!address) return say(error('auth.enterEmail'));
    void run('email', async () => {
      const answer = await apiService.authEmailStart(address);
      if (!answer.success) {
        return error(answer.unanswered ? 'auth.emailNetworkError' : 'auth.sendError');
      }
      // Reached only after the backend has accepted the address, so a failed send leaves the user
      // in the first step with nothing to resume.
      keepAwaitedSignIn({ address });
      setSentTo(address);
      setCode('');
      return { type: 'info', text: t('auth.codeSent') };
    });
  };

  const verifyCode = () => {
    if (!sentTo || code.length < 6) return say(error('auth.enterSixDigits'));
    void run('email', async () => {
      // Verifies against sentTo, since the text in the field need not be the normalized address
      // that the code went to.
      const answer = await apiService.authEmailVerify(sentTo, code);
      if (answer.success) {
        const entry = await enterSession(answer.data);
        if (entry === 'entered') resetToMain();
        // An overtaken entry gives null and so shows no notice.
        return entry === 'failed' ? error(emailLoginErrorKey('unknown')) : null;
      }
      const kind = classifyEmailLoginError(answer);
      // A conflict needs a choice from the user, so it opens an alert and leaves the notice empty;
      // other kinds become a notice.
      if (kind !== 'email_conflict') return error(emailLoginErrorKey(kind));
      showAlert(t('auth.emailConflictTitle'), t('auth.emailConflict'), [
        { text: t('common.cancel'), style: 'cancel' },
        {
          text: t('auth.contactSupport'),
          onPress: () => void openExternal(SUPPORT_TELEGRAM_URL).catch(() => undefined),
        },
      ]);
      return null;
    });
  };

  // Serves both the button and useAwaitedGuest. While it runs, busy is "guest", which makes the
  // page not idle and halts the waiting timer; after a failure the wait goes on with its longer
  // pause.
  const continueFree = () =>
    run('guest', async () => {
      if (!(await startGuestTrial())) return error('auth.anonymousStartError');
      resetToMain();
      return null;
    });
  // An address in the field means that the user is signing in: a guest account would take it away.
  useAwaitedGuest(request.busy === null && sentTo === null && !email, () => void continueFree());

  return {
    ...request,
    email,
    setEmail,
    code,
    setCode,
    sentTo,
    sendCode,
    verifyCode,
    // The address stays in the field, which also keeps the automatic guest start away.
    changeEmail() {
      void forgetAwaitedSignIn();
      setSentTo(null);
      setCode('');
    },
    // Success only clears the notice here; the way to the main screens is left to useOvertaken,
    // which sees the new session.
    signInWithTelegram: () =>
      run('telegram', async () => ((await startTelegramLinking()) ? null : error('auth.telegramOpenFailed'))),
    continueFree,
    signInWithApple: () =>
      run('apple', async () => {
        const { entered, errorKey } = await signInWithApple();
        if (entered) resetToMain();
        return errorKey ? error(errorKey) : null;
      }),
    // Reports a failure through say, outside run, so opening a page neither waits for a running
    // request nor blocks one.
    openPage: (address: string) => openExternal(address).catch(() => say(error('common.tryLater'))),
  };
}

export type Welcome = ReturnType<typeof useWelcome>;
