/*
 * Holds the checkout's email address and saves it to the account. Typing updates the field,
 * remembers the text for the session and clears the error. `save` checks the address, sends it and
 * tells by its result whether the checkout may go on; the reason for a refusal goes to `error` and
 * `conflict`.
 */
import { useNavigation } from '@react-navigation/native';
import { useRef, useState } from 'react';
import { apiService } from '@/api/apiService';
import { normalizeEmail } from '@/core/emailAddress';
import { storage } from '@/core/storage';
import { leaveGuestAccount } from '@/navigation/leaveGuestAccount';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { givenEmail } from '@/screens/shared/keptTexts';
import { useAuth } from '@/session/useAuth';

export interface CheckoutEmailBinding {
  email: string;
  setEmail(text: string): void;
  busy: boolean;
  /** For the line under the field. */
  error: string | null;
  /** The address belongs to another account. */
  conflict: boolean;
  /** True when the service has taken the address. */
  save(): Promise<boolean>;
  signIn(): void;
}

/** The address that a receipt goes to, as long as the account has none of its own. */
export function useCheckoutEmail(): CheckoutEmailBinding {
  const { user } = useAuth();
  const { t } = useTranslation();
  const navigation = useNavigation();
  // `||` rather than `??`, so an empty account email also falls back to the typed one.
  const [email, setEmail] = useState(() => user?.email || givenEmail.get());
  const [busy, setBusy] = useState(false);
  const [errorKey, setErrorKey] = useState<TextKey | null>(null);
  // A ref, since `busy` changes only with the next render and a second call could come before it.
  const isSaving = useRef(false);

  const save = async () => {
    if (!user || isSaving.current) return false;
    const address = normalizeEmail(email);
    if (!ADDRESS.test(address)) {
      setErrorKey(address ? 'checkout.emailInvalid' : 'checkout.emailRequiredBody');
      return false;
    }
    // Taken before the wait, so an answer that arrives after a change of session is recognised and
    // shows no error there.
    const epoch = storage.getSessionEpoch();
    isSaving.current = true;
    setBusy(true);
    setErrorKey(null);
    const answer = await apiService.saveCheckoutEmail(address, epoch);
    isSaving.current = false;
    setBusy(false);
    if (epoch !== storage.getSessionEpoch()) return false;
    if (!answer.success)
      setErrorKey(answer.errorCode === 'email_conflict' ? CONFLICT : 'checkout.emailSaveFailed');
    return answer.success;
  };

  return {
    email,
    setEmail: (text) => {
      setEmail(text);
      givenEmail.set(text);
      setErrorKey(null);
    },
    busy,
    error: errorKey && t(errorKey),
    conflict: errorKey === CONFLICT,
    save,
    signIn: () =>
      void leaveGuestAccount(() =>
        navigation.navigate('CheckoutEmailSignIn', { email: normalizeEmail(email) }),
      ),
  };
}

/**
 * Both the text's key and the mark by which `conflict` is told.
 */
const CONFLICT = 'checkout.emailAlreadyUsed';
const ADDRESS = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;
