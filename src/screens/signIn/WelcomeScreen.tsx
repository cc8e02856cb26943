/*
 * Shows one of three views of the same sign-in: the code step, a bare e-mail form, or all the ways
 * to sign in. The state lives in useWelcome, above the choice, so the address and code outlast a
 * change of view.
 */
import { useNavigation, useRoute, type RouteProp } from '@react-navigation/native';
import type { RouteParams } from '@/navigation/routes';
import { useTranslation } from '@/i18n/useTranslation';
import { CRTopBar } from '@/ui/CRTopBar';
import { EmailCodeStep } from './EmailCodeStep';
import { EmailForm } from './EmailForm';
import { SignInPage } from './SignInPage';
import { useWelcome } from './useWelcome';
import { WelcomeMethods } from './WelcomeMethods';

/** Where a device without a session starts. A checkout opens it too, for the sign-in to one address alone. */
export function WelcomeScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  // Two routes share this component, and route.name tells them apart.
  const route = useRoute<RouteProp<RouteParams, 'Welcome' | 'CheckoutEmailSignIn'>>();
  // Welcome may be opened without params, and the field then starts empty.
  const welcome = useWelcome(route.params?.email ?? '');

  // A sent code is looked at first, so both routes share the code step. Only the full list of ways
  // is centred.
  return (
    <SignInPage
      centred={route.name === 'Welcome' && welcome.sentTo === null}
      notice={welcome.notice}
      onHideNotice={welcome.hideNotice}
    >
      {welcome.sentTo !== null ? (
        <EmailCodeStep
          address={welcome.sentTo}
          code={welcome.code}
          onChangeCode={welcome.setCode}
          busy={welcome.busy === 'email'}
          onSubmit={welcome.verifyCode}
          onChangeEmail={welcome.changeEmail}
        />
      ) : route.name === 'CheckoutEmailSignIn' ? (
        <>
          <CRTopBar title={t('auth.signIn')} onBack={() => navigation.goBack()} />
          <EmailForm
            email={welcome.email}
            onChangeEmail={welcome.setEmail}
            busy={welcome.busy === 'email'}
            onSubmit={welcome.sendCode}
          />
        </>
      ) : (
        <WelcomeMethods welcome={welcome} />
      )}
    </SignInPage>
  );
}
