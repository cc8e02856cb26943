/*
 * Draws the email field of the checkout from a binding that holds its text, state and actions, so
 * the field keeps nothing itself. The line below shows either the purpose of the address or the
 * current error. When the address belongs to another account, a sign-in link follows the error in
 * the same line.
 */
import { StyleSheet, View } from 'react-native';
import { EMAIL_EXAMPLE } from '@/core/emailAddress';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { CRText } from '@/ui/CRText';
import { CRTextField } from '@/ui/CRTextField';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import type { CheckoutEmailBinding } from './useCheckoutEmail';

interface CheckoutEmailFieldProps {
  binding: CheckoutEmailBinding;
  /**
   * Locks the field for a reason of the caller's; a running save locks it in any case.
   */
  disabled?: boolean;
  /** Opens the sign-in; without it, the binding does. */
  onSignIn?: () => void;
}

export function CheckoutEmailField({ binding, disabled = false, onSignIn }: CheckoutEmailFieldProps) {
  const { t } = useTranslation();
  const { accentInk } = useRedesignTokens();
  // `save` isn't used here: whoever owns the binding has to call it before going on.
  const { email, setEmail, busy, error, conflict } = binding;
  return (
    <View style={styles.field}>
      <CRTextField
        label={t('checkout.emailForReceipt')}
        placeholder={EMAIL_EXAMPLE}
        keyboardType="email-address"
        value={email}
        onChangeText={setEmail}
        editable={!disabled && !busy}
      />
      <LiveRegion>
        <CRText tone={error ? 'danger' : 'secondary'} style={styles.note}>
          {error ?? t('checkout.emailForReceiptAndLogin')}
          {conflict ? (
            <>
              {' '}
              <Text
                role="link"
                onPress={onSignIn ?? binding.signIn}
                style={[styles.link, { color: accentInk }]}
              >
                {t('auth.signIn')}
              </Text>
            </>
          ) : null}
        </CRText>
      </LiveRegion>
    </View>
  );
}

/**
 * The link is underlined as well as coloured, so it stands out from the error text around it.
 */
const styles = StyleSheet.create({
  field: { gap: 6 },
  note: { fontSize: 13, lineHeight: 18 },
  link: { textDecorationLine: 'underline' },
});
