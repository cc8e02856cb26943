/*
 * Shows one of two steps in the same card: entering an address, or entering the code sent to it.
 * The card holds no state. Address, code, busy flag and error come from the access object, and
 * typing and presses go back to its methods; sentTo turning from null to an address swaps the
 * steps, and null brings the first one back.
 */
import { StyleSheet, View } from 'react-native';
import { SUPPORT_TELEGRAM_URL } from '@/core/config';
import { EMAIL_EXAMPLE } from '@/core/emailAddress';
import { openExternal } from '@/core/openExternal';
import { useTranslation } from '@/i18n/useTranslation';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { OtpDigitRowInner } from '@/ui/OtpDigitRowInner';
import { TextFieldInner } from '@/ui/TextFieldInner';
import { ErrorLine } from './ErrorLine';
import type { AccountAccess } from './useAccountAccess';

interface AccountEmailCardProps {
  access: AccountAccess;
  /**
   * Changes only the title of the confirming button; what confirming does is up to access.
   */
  isLogin: boolean;
}

/** The address, then the code that was sent there. */
export function AccountEmailCard({ access, isLogin }: AccountEmailCardProps) {
  return (
    <CRCard style={styles.card}>
      {access.sentTo === null ? (
        <AddressStep access={access} />
      ) : (
        <CodeStep access={access} isLogin={isLogin} />
      )}
    </CRCard>
  );
}

/**
 * The keyboard's send key and the button both call sendCode. The field is locked while busy, so
 * the address can't change under a running request, and an error is shown in the field itself.
 */
function AddressStep({ access }: { access: AccountAccess }) {
  const { t } = useTranslation();
  const { busy, errorKey } = access.email;
  return (
    <>
      <TextFieldInner
        label={t('profile.email')}
        placeholder={EMAIL_EXAMPLE}
        keyboardType="email-address"
        textContentType="emailAddress"
        autoComplete="email"
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="send"
        editable={!busy}
        value={access.address}
        onChangeText={access.changeAddress}
        onSubmitEditing={access.sendCode}
        error={errorKey ? t(errorKey) : undefined}
      />
      <CRButton icon="mail" title={t('auth.getCode')} loading={busy} onPress={access.sendCode} />
    </>
  );
}

/**
 * The button needs all six digits, while the digit row submits through confirmCode on its own.
 * Changing the address is blocked while a code is being checked. A conflict adds a way to support
 * beside the error, and a link that fails to open is ignored there.
 */
function CodeStep({ access, isLogin }: AccountEmailCardProps) {
  const { t } = useTranslation();
  const { busy, errorKey } = access.email;
  return (
    <>
      <View style={styles.sent}>
        <CRTitle size="sm">{t('auth.verificationCode')}</CRTitle>
        <CRText>{t('accountAccess.codeSentTo', { email: access.sentTo })}</CRText>
      </View>
      {/* A refused code gives the field back, with all of it selected. */}
      <OtpDigitRowInner
        length={6}
        value={access.code}
        onChange={access.changeCode}
        autoFocus={!busy}
        onSubmit={access.confirmCode}
      />
      <ErrorLine errorKey={errorKey} />
      {access.isConflict ? (
        <CRButton
          kind="soft"
          icon="telegram"
          title={t('auth.contactSupport')}
          onPress={() => void openExternal(SUPPORT_TELEGRAM_URL).catch(() => undefined)}
        />
      ) : null}
      <CRButton
        title={t(isLogin ? 'auth.signIn' : 'accountAccess.saveAccount')}
        loading={busy}
        disabled={access.code.length !== 6}
        onPress={access.confirmCode}
      />
      <CRButton kind="ghost" title={t('auth.changeEmail')} disabled={busy} onPress={access.changeEmail} />
    </>
  );
}

const styles = StyleSheet.create({ card: { gap: 14 }, sent: { gap: 6 } });
