/*
 * Signs the user in, or in binding mode adds an address or Telegram to the present account, and
 * hands the screen its state and actions. The email way has two steps: sendCode stores the address
 * and its challenge in sent, and confirmCode passes that pair to bind or signIn. Work that
 * succeeds ends in finish, which drops the awaited sign-in and goes back. Until then the awaited
 * sign-in is kept outside the component, so that a later mount can resume at the code step.
 */
import { useState } from 'react';
import { apiService } from '@/api/apiService';
import { forgetAwaitedSignIn, keepAwaitedSignIn } from '@/core/awaitedSignIn';
import { isValidEmail, normalizeEmail } from '@/core/emailAddress';
import { storage } from '@/core/storage';
import type { TextKey } from '@/i18n/textKey';
import { classifyEmailLoginError, emailLoginErrorKey } from '@/session/signInErrors';
import { useAuth } from '@/session/useAuth';
import { useSessionEntry } from '@/session/useSessionEntry';
import { givenEmail } from '@/screens/shared/keptTexts';
import { useTelegramWay } from '@/screens/shared/useTelegramWay';
import { useAppleSignIn } from './useAppleSignIn';
import { useAwaitedSignIn } from './useAwaitedSignIn';
import { useOvertaken } from './useOvertaken';
import { useWay } from './useWay';
import { useWayBack } from './useWayBack';

/** A code on its way: to sign in, or with a challenge to add the address to the present account. */
interface SentCode {
  address: string;
  challengeId: string | null;
}

/** Everything that the account access screen does. Each way has its own progress and its own error. */
export function useAccountAccess(isBinding: boolean) {
  const { updateUser, loginWithEmail } = useAuth();
  const enterSession = useSessionEntry();
  const signInWithApple = useAppleSignIn();
  const email = useWay();
  const apple = useWay();
  const [address, setAddress] = useState(givenEmail.get);
  const [sent, setSent] = useState<SentCode | null>(null);
  const [code, setCode] = useState('');
  const [isConflict, setConflict] = useState(false);

  const { leave, keptPlace } = useWayBack();
  // leave does nothing when the screen has lost the focus, and then no going back would drop the
  // awaited sign-in; hence the explicit call.
  const finish = () => {
    void forgetAwaitedSignIn();
    leave();
  };
  const telegram = useTelegramWay(isBinding, finish, (telegramLink) =>
    keepAwaitedSignIn({ telegramLink, place: keptPlace() }),
  );
  useAwaitedSignIn(({ address: to, challengeId = null, telegramLink }) => {
    // An awaited challenge or Telegram link is taken up only while binding, a bare address only
    // while signing in: with neither of the two, Boolean gives false, which matches isBinding
    // false.
    if (isBinding !== Boolean(challengeId || telegramLink)) return;
    if (telegramLink) telegram.goOn(telegramLink);
    else if (to) {
      // Filling sent opens the code step without asking for another code.
      setSent({ address: to, challengeId });
      setAddress(to);
    }
  });

  useOvertaken(() => {
    // Somebody has signed in, so the code that was sent is no longer of use. The new account shows here.
    setSent(null);
    if (!isBinding) leave();
  });

  // Resolves to the key of the error to show, or null for silence, as the run of useWay expects.
  const signIn = async (to: string): Promise<TextKey | null> => {
    const result = await loginWithEmail(to, code);
    if (result.ok) {
      finish();
      return null;
    }
    setConflict(result.errorCode === 'email_conflict');
    return result.errorCode === 'code_invalid'
      ? 'accountAccess.invalidCode'
      : emailLoginErrorKey(result.errorCode);
  };

  const bind = async (to: string, challengeId: string): Promise<TextKey | null> => {
    // Taken before the request: an answer that arrives after the session has changed must not
    // alter the account that is present by then.
    const isCurrent = storage.sameSession();
    const answer = await apiService.emailBindVerify(challengeId, code);
    if (!isCurrent()) return null;
    if (!answer.success) {
      // A code that the service has refused comes back without a status.
      const isUnjudged = answer.unanswered || answer.httpStatus;
      // An answer with status 500, say, tells nothing about the code, so it gets a general text
      // instead of being called an invalid code.
      if (isUnjudged) return emailLoginErrorKey(classifyEmailLoginError(answer));
      const isTaken = answer.errorCode === 'email_conflict';
      return isTaken ? 'accountAccess.emailAlreadyUsed' : 'accountAccess.invalidCode';
    }
    const { data } = answer;
    // Success has two forms. With a token and a user the backend has sent a whole session, which
    // must be entered; otherwise the account stays and only its address is updated.
    if ('accessToken' in data && data.accessToken && data.user) {
      const entry = await enterSession(data);
      // An overtaken entry returns null and skips finish.
      if (entry !== 'entered') return entry === 'failed' ? emailLoginErrorKey('unknown') : null;
    } else {
      const confirmed = typeof data.email === 'string' ? data.email : to;
      // Without a user the updater passes the empty value on, so no partial user is made up.
      updateUser((user) => user && { ...user, email: confirmed, emailVerified: true });
    }
    finish();
    return null;
  };

  return {
    email,
    telegram,
    apple,
    address,
    // The field takes its initial value from givenEmail, so both are written together.
    changeAddress(text: string) {
      setAddress(text);
      givenEmail.set(text);
      email.setErrorKey(null);
    },
    sentTo: sent?.address ?? null,
    code,
    changeCode(digits: string) {
      setCode(digits);
      email.setErrorKey(null);
    },
    isConflict,

    sendCode() {
      const to = normalizeEmail(address);
      // An empty result asks for an address; one that is filled but malformed is called invalid.
      if (!isValidEmail(to)) return email.setErrorKey(to ? 'checkout.emailInvalid' : 'auth.enterEmail');
      apple.setErrorKey(null);
      void email.run(async () => {
        const isCurrent = storage.sameSession();
        const answer = await (isBinding ? apiService.emailBindStart(to) : apiService.authEmailStart(to));
        if (!isCurrent()) return null;
        if (!answer.success) {
          return answer.unanswered ? 'auth.emailNetworkError' : 'accountAccess.sendFailed';
        }
        const given = answer.data.challenge_id;
        // This code is the pair of address and challenge and hides the digits of the same name in
        // the state.
        const code = { address: to, challengeId: typeof given === 'string' ? given : null };
        setSent(code);
        keepAwaitedSignIn({ ...code, place: keptPlace() });
        // Digits typed for an earlier code would not fit the new one.
        setCode('');
        return null;
      });
    },

    confirmCode() {
      // Exactly six digits pass: "12345" or "12a456" stops here without a request.
      if (!sent || !/^\d{6}$/.test(code)) return email.setErrorKey('auth.enterSixDigits');
      setConflict(false);
      // The address comes from sent, not from the field, so the code is checked against the
      // address it went to.
      const { address: to, challengeId } = sent;
      void email.run(() => (isBinding && challengeId ? bind(to, challengeId) : signIn(to)));
    },

    // Returns to the first step but leaves the address in its field for correction. The awaited
    // sign-in goes too, or the next mount would open the code step again.
    changeEmail() {
      void forgetAwaitedSignIn();
      setSent(null);
      setCode('');
      setConflict(false);
      email.setErrorKey(null);
    },

    continueWithTelegram() {
      apple.setErrorKey(null);
      telegram.start();
    },

    continueWithApple() {
      void apple.run(async () => {
        const { entered, errorKey } = await signInWithApple();
        if (entered) finish();
        return errorKey;
      });
    },
  };
}

export type AccountAccess = ReturnType<typeof useAccountAccess>;
