import { StyleSheet, View } from 'react-native';
import { EMAIL_EXAMPLE } from '@/core/emailAddress';
import { useTranslation } from '@/i18n/useTranslation';
import { CRButton } from '@/ui/CRButton';
import { CRTextField } from '@/ui/CRTextField';

interface EmailFormProps {
  email: string;
  onChangeEmail: (text: string) => void;
  busy: boolean;
  disabled?: boolean;
  onSubmit: () => void;
}

/** Asks for the address that a one-time code goes to. */
export function EmailForm({ email, onChangeEmail, busy, disabled, onSubmit }: EmailFormProps) {
  const { t } = useTranslation();
  return (
    <View style={styles.form}>
      <CRTextField
        aria-label={t('profile.email')}
        placeholder={EMAIL_EXAMPLE}
        keyboardType="email-address"
        value={email}
        // A running sign-in closes the form, and would take what is typed meanwhile with it.
        editable={!disabled}
        onChangeText={onChangeEmail}
        onSubmitEditing={onSubmit}
      />
      <CRButton title={t('auth.getCode')} loading={busy} disabled={disabled} onPress={onSubmit} />
    </View>
  );
}

const styles = StyleSheet.create({ form: { gap: 12 } });
