/*
 * Shows the second step of an email sign-in, with the code field and the ways on or back. Code and
 * busy flag belong to the parent, which also swaps the steps: the top bar, the lower button and
 * the device's back key all call onChangeEmail for that. The back key is subscribed once on
 * mounting and released on unmounting.
 */
import { useNavigation } from '@react-navigation/native';
import { useEffect, useEffectEvent } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { backKey } from '@/platform/backKey';
import { Text } from '@/platform/text';
import { CRButton } from '@/ui/CRButton';
import { CRCodeInput } from '@/ui/CRCodeInput';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { useRedesignTokens } from '@/ui/redesign';
import { Fonts } from '@/ui/tokens';

interface EmailCodeStepProps {
  address: string;
  code: string;
  /**
   * The parent has to store the digits and pass them back as code, or the field won't change.
   */
  onChangeCode: (digits: string) => void;
  busy: boolean;
  onSubmit: () => void;
  onChangeEmail: () => void;
}

/** Asks for the code that was sent to the address. */
export function EmailCodeStep(props: EmailCodeStepProps) {
  const { address, code, onChangeCode, busy, onSubmit, onChangeEmail } = props;
  const { t } = useTranslation();
  const { ink } = useRedesignTokens();
  const navigation = useNavigation();
  // An effect event sees the latest props and navigation, so the subscription made on mounting
  // never calls an outdated onChangeEmail.
  const goBack = useEffectEvent(() => {
    // A link may have opened another screen above this one, which then gets the key.
    if (!navigation.isFocused()) return false;
    onChangeEmail();
    // True marks the key as handled; the false above leaves it to others.
    return true;
  });
  // The step isn't a screen of its own, so the back key would leave the application.
  useEffect(() => backKey.subscribe(() => goBack()), []);
  // The button waits for six digits, so five leave it disabled. The field calls onSubmit directly,
  // past that check.
  return (
    <>
      <CRTopBar title={t('auth.confirmation')} onBack={onChangeEmail} />
      <View style={styles.head}>
        <CREyebrow>{t('auth.codeSentEyebrow')}</CREyebrow>
        <CRTitle size="lg">{t('auth.enterSixDigitsTitle')}</CRTitle>
        <CRText style={styles.sent}>
          {t('auth.emailSentTo')}
          <Text style={[styles.address, { color: ink }]}>{address}</Text>
        </CRText>
      </View>
      <CRCodeInput value={code} onChangeText={onChangeCode} autoFocus onSubmit={onSubmit} />
      <View style={styles.buttons}>
        <CRButton title={t('auth.signIn')} loading={busy} disabled={code.length < 6} onPress={onSubmit} />
        <CRButton kind="ghost" title={t('auth.changeEmail')} onPress={onChangeEmail} />
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  head: { gap: 10, marginTop: 12, marginBottom: 8 },
  sent: { fontSize: 15, lineHeight: 22 },
  address: { fontWeight: '600', fontFamily: Fonts.bodySemibold },
  buttons: { gap: 12, marginTop: 8 },
});
