/*
 * Shows an invite code with a copy button, or the state of the request for one. All state lives in
 * the addition's store, which this component only reads; copying, retrying and renewing go back
 * through the addition's methods. The request itself isn't started here on mount.
 */
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { onReturn } from '@/platform/appState/onReturn';
import { Text } from '@/platform/text';
import { useStore } from '@/tools/store';
import { CRButton } from '@/ui/CRButton';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { Fonts, radius } from '@/ui/tokens';
import { Waiting } from '@/ui/Waiting';
import type { DeviceAddition } from './deviceAddition';
import { Notice } from './Notice';

interface InviteStepProps {
  addition: DeviceAddition;
  isOnline: boolean;
}

/** The code that another phone enters to join. */
export function InviteStep({ addition, isOnline }: InviteStepProps) {
  const { t } = useTranslation();
  const { ink, sunken } = useRedesignTokens();
  // The order of the checks below is the priority: a code in the store is shown even while a
  // request runs or after one has failed.
  const { code, isInviting, inviteError, copied } = useStore(addition.state);
  // Asks for a renewal on return, and hands React the result of onReturn as the cleanup. Another
  // addition subscribes afresh.
  useEffect(() => onReturn(addition.renewInvite), [addition]);
  if (code) {
    // Also opens the spoken label, where the code is spread into single characters: "AB12" becomes
    // "A B 1 2", so it isn't read as a word.
    const label = t('devices.inviteCode');
    return (
      <>
        <View style={[styles.card, { backgroundColor: sunken }]}>
          <CREyebrow>{label}</CREyebrow>
          <Text
            selectable
            numberOfLines={1}
            adjustsFontSizeToFit
            minimumFontScale={0.82}
            maxFontSizeMultiplier={1.2}
            aria-label={`${label}: ${[...code].join(' ')}`}
            style={[styles.code, { color: ink }]}
          >
            {code}
          </Text>
          <CRButton
            kind="soft"
            size="md"
            icon={copied === 'code' ? 'check' : 'copy'}
            title={t(copied === 'code' ? 'devices.add.copied' : 'common.copy')}
            onPress={() => void addition.copy('code', code)}
          />
        </View>
        <CRText>{t('devices.inviteUse')}</CRText>
      </>
    );
  }
  if (isInviting) {
    return <Waiting text={t('devices.generatingCode')} />;
  }
  // With no code, no request and no error there is nothing to draw. Retry needs a connection.
  return inviteError ? (
    <>
      <Notice icon="error" tone="danger" title={t('devices.codeCreateFailed')} text={inviteError} />
      <CRButton title={t('common.retry')} disabled={!isOnline} onPress={() => void addition.invite()} />
    </>
  ) : null;
}

const styles = StyleSheet.create({
  card: { alignItems: 'center', gap: 10, padding: 18, borderRadius: radius.lg },
  code: { fontSize: 38, lineHeight: 46, letterSpacing: 8, fontFamily: Fonts.monoBold },
});
