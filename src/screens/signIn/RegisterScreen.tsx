/*
 * Registers an account in two steps, an address and then the code sent to it, and opens the plans
 * after success. The screen draws whichever step useRegistration holds, while the requests, their
 * busy state and their notices go through useRequest. A sent code is also kept as an awaited
 * sign-in, so a later start can return to the code step. The typed address is shared through
 * givenEmail, which spares the user from typing it again on another sign-in screen.
 */
import { useNavigation } from '@react-navigation/native';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { apiService } from '@/api/apiService';
import type { ApiFailure } from '@/api/result';
import { forgetAwaitedSignIn, keepAwaitedSignIn } from '@/core/awaitedSignIn';
import { normalizeEmail } from '@/core/emailAddress';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { leaveGuestAccount } from '@/navigation/leaveGuestAccount';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRCodeInput } from '@/ui/CRCodeInput';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { useRedesignTokens } from '@/ui/redesign';
import { Fonts } from '@/ui/tokens';
import { givenEmail } from '@/screens/shared/keptTexts';
import { classifyEmailLoginError, emailLoginErrorKey, refusalText } from '@/session/signInErrors';
import { useAuth } from '@/session/useAuth';
import { useSessionEntry } from '@/session/useSessionEntry';
import { openPlansAboveMain, resetToMain } from './afterSignIn';
import { EmailForm } from './EmailForm';
import { SignInPage } from './SignInPage';
import { useAwaitedSignIn } from './useAwaitedSignIn';
import { useOvertaken } from './useOvertaken';
import { useRequest, type RequestNotice } from './useRequest';

/** Creates an account from an e-mail address, then shows what it can buy. */
export function RegisterScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { ink } = useRedesignTokens();
  const { step, email, setEmail, code, setCode, ...registration } = useRegistration();
  // busy names the request that is running, or is null. The page needs only to know whether there
  // is one.
  const busy = registration.busy !== null;
  return (
    <SignInPage notice={registration.notice} onHideNotice={registration.hideNotice}>
      <CRTopBar title={t('auth.registerTitle')} onBack={() => navigation.goBack()} />
      <View style={styles.head}>
        <CREyebrow>{t('auth.createAccount')}</CREyebrow>
        <CRTitle size="lg">{t(step === 'email' ? 'auth.enterEmailTitle' : 'auth.verificationCode')}</CRTitle>
      </View>
      {step === 'email' ? (
        <CRCard style={styles.card}>
          <CRText>{t('auth.oneTimeCodeHint')}</CRText>
          <EmailForm email={email} onChangeEmail={setEmail} busy={busy} onSubmit={registration.sendCode} />
        </CRCard>
      ) : (
        <CRCard accent style={styles.card}>
          <View style={styles.sent}>
            <CREyebrow>{t('auth.codeSentEyebrow')}</CREyebrow>
            <CRTitle size="sm">{t('auth.enterSixDigits')}</CRTitle>
            <Text style={[styles.address, { color: ink }]}>{email}</Text>
          </View>
          <CRCodeInput value={code} onChangeText={setCode} autoFocus onSubmit={registration.register} />
          <CRButton
            title={t('auth.registerButton')}
            loading={busy}
            disabled={code.length < 6}
            onPress={registration.register}
          />
          <CRButton kind="ghost" title={t('auth.changeEmail')} onPress={registration.changeEmail} />
        </CRCard>
      )}
      <SignInRow />
    </SignInPage>
  );
}

function useRegistration() {
  const { t } = useTranslation();
  const enterSession = useSessionEntry();
  const { run, say, ...request } = useRequest();
  const [step, setStep] = useState<'email' | 'otp'>('email');
  // The getter itself is passed, not its result, so React calls it for the first render only.
  // Later changes to givenEmail don't overwrite what is typed here.
  const [email, setEmail] = useState(givenEmail.get);
  const [code, setCode] = useState('');
  // If another way, such as a link, signs the user in while this screen is open, there is no code
  // left to ask for and the screen gives way to the main stack.
  useOvertaken(resetToMain);
  useAwaitedSignIn(({ address, challengeId }) => {
    // sendCode keeps an address alone. A record with a challengeId, or without an address, belongs
    // to another way of signing in and leaves this screen on its first step.
    if (!address || challengeId) return;
    setEmail(address);
    setStep('otp');
  });

  const error = (text: string): RequestNotice => ({ type: 'error', text });
  /** The service explains itself in Russian: what is known is told in the user's language. */
  const refusal = (answer: ApiFailure, keyWithoutText: TextKey) => {
    // A recognised kind has its own translated text. Only 'unknown' goes to refusalText, with a
    // key that fits the request that failed.
    const kind = classifyEmailLoginError(answer);
    return error(kind === 'unknown' ? refusalText(answer, keyWithoutText, t) : t(emailLoginErrorKey(kind)));
  };

  return {
    ...request,
    step,
    email,
    setEmail(text: string) {
      // This is the state setter from useState, not the method around it: a method's name isn't in
      // scope inside its own body.
      setEmail(text);
      givenEmail.set(text);
    },
    code,
    setCode,
    sendCode() {
      const address = normalizeEmail(email);
      // Without a usable address the notice is shown at once and no request is made.
      if (!address) return say(error(t('auth.enterEmail')));
      void run('email', async () => {
        const answer = await apiService.authEmailStart(address);
        if (!answer.success) return refusal(answer, 'auth.sendError');
        // Kept only after the service has accepted the address, so a failed request leaves nothing
        // for the next start to resume.
        keepAwaitedSignIn({ address });
        // The normalized address replaces the typed one. register sends this state along with the
        // code, so both requests name the same address.
        setEmail(address);
        setStep('otp');
        // Digits left from an earlier code would not fit the one just sent.
        setCode('');
        return null;
      });
    },
    register() {
      // The code field can submit by itself, past the disabled button, so the length is checked
      // here as well.
      if (code.length < 6) return say(error(t('auth.enterSixDigitCode')));
      void run('email', async () => {
        const answer = await apiService.authEmailVerify(email, code);
        if (!answer.success) return refusal(answer, 'auth.invalidCode');
        const entry = await enterSession(answer.data);
        if (entry === 'entered') {
          // The reset comes first, because the plans are to lie above the tabs. If the device's
          // slot is still being checked, the reset leads to DeviceLimit, and openPlansAboveMain
          // looks every 220 ms for the tabs, giving up after about 12 seconds. It isn't awaited,
          // so the request needn't stay busy for that long.
          resetToMain();
          void openPlansAboveMain();
        }
        // Only 'failed' is told. After 'entered' the user is already elsewhere, and an overtaken
        // sign-in has nothing to say here.
        return entry === 'failed' ? error(t(emailLoginErrorKey('unknown'))) : null;
      });
    },
    changeEmail() {
      // Otherwise the next start would find the kept address and open the code step again. The
      // address stays in the field, to be corrected rather than retyped.
      void forgetAwaitedSignIn();
      setStep('email');
      setCode('');
    },
  };
}

/** For those who have an account. A guest has no welcome screen to go back to. */
function SignInRow() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { isAuthenticated } = useAuth();
  const { accentInk } = useRedesignTokens();
  const open = () => {
    const openSignIn = () => navigation.navigate('AccountAccess', { intent: 'login' });
    // A guest does have a session, so the guest account is left by way of leaveGuestAccount, which
    // receives the navigation as a callback. Without a session, pop returns to the Welcome screen
    // already in the stack instead of putting a second one on top.
    if (isAuthenticated) void leaveGuestAccount(openSignIn);
    else navigation.navigate('Welcome', undefined, { pop: true });
  };
  return (
    <Pressable role="button" onPress={open} style={({ pressed }) => [styles.row, pressed && styles.pressed]}>
      <CRText style={styles.rowText}>
        {t('auth.hasAccount')}
        <Text style={[styles.rowLink, { color: accentInk }]}>{t('auth.signIn')}</Text>
      </CRText>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  head: { gap: 10, marginTop: 12 },
  card: { gap: 16 },
  sent: { gap: 6 },
  address: { fontSize: 15, lineHeight: 21, fontWeight: '600', fontFamily: Fonts.bodySemibold },
  row: { minHeight: 44, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.7 },
  rowText: { textAlign: 'center' },
  rowLink: { fontWeight: '600', fontFamily: Fonts.bodySemibold },
});
