/*
 * Claims a six-digit invite code for this device and turns the answer into a session. The screen
 * only draws what useInviteClaim returns: the digits, a busy flag, one message and the claim
 * action. A claim runs from the button or the code field through claim to claimCode, which asks
 * the service, enters the session and then resets the navigation. Refusals and thrown errors both
 * end in fail, which reports the event and sets the banner text.
 */
import { useNavigation } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { Keyboard, StyleSheet, View } from 'react-native';
import { apiService } from '@/api/apiService';
import { getDeviceId, getDeviceName, getDeviceType } from '@/core/identity';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { analyticsService } from '@/telemetry/analyticsService';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRCodeInput } from '@/ui/CRCodeInput';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { InlineBanner } from '@/ui/InlineBanner';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { refusalText } from '@/session/signInErrors';
import { useSessionEntry } from '@/session/useSessionEntry';
import { resetToMain } from './afterSignIn';

/**
 * Used for the field's length, the button's disabled state and the check in claim, so the three
 * must change together.
 */
const CODE_LENGTH = 6;

/** Lets this device join the subscription of the owner who made the code. */
export function InviteCodeScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { code, changeCode, busy, message, claim } = useInviteClaim();
  return (
    <CRScreen keyboardAware>
      <CRTopBar title={t('invite.title')} onBack={() => navigation.goBack()} />
      <View style={styles.head}>
        <CREyebrow>{t('invite.eyebrow')}</CREyebrow>
        <CRTitle size="lg">{t('invite.heading')}</CRTitle>
        <CRText style={styles.sub}>{t('invite.sub')}</CRText>
      </View>
      <CRCodeInput length={CODE_LENGTH} value={code} onChangeText={changeCode} autoFocus onSubmit={claim} />
      {message ? <InlineBanner type="error" message={message} style={styles.banner} /> : null}
      <ValidityNote />
      <CRButton
        title={t('invite.linkDevice')}
        loading={busy}
        disabled={code.length < CODE_LENGTH}
        onPress={claim}
      />
    </CRScreen>
  );
}

function ValidityNote() {
  const { t } = useTranslation();
  const { accent, accentWash } = useRedesignTokens();
  return (
    <CRCard padding={14} style={styles.note}>
      <View style={[styles.badge, { backgroundColor: accentWash }]}>
        <SvgIcon name="lock" size={20} color={accent} />
      </View>
      <CRText style={styles.noteText}>{t('invite.info')}</CRText>
    </CRCard>
  );
}

/**
 * Refusals with a text of their own. A code that isn't listed here is left to refusalText.
 */
const REFUSALS: Readonly<Record<string, TextKey>> = {
  invite_code_unavailable: 'invite.codeUnavailable',
  invite_rate_limited: 'invite.rateLimited',
  invite_owner_inactive: 'invite.ownerInactive',
  device_limit_exceeded: 'deviceLimit.title',
};
const SOURCE = { source: 'mobile_invite_code' };

function useInviteClaim() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const enterSession = useSessionEntry();
  const { busy, run } = useOneAtATime();
  const [code, setCode] = useState('');
  const [message, setMessage] = useState<string | null>(null);

  const changeCode = (digits: string) => {
    setCode(digits);
    setMessage(null);
  };
  // Coming back to the screen starts afresh, so a code typed earlier isn't claimed again by
  // mistake. The arrow returns the unsubscribe function of addListener, which the effect uses as
  // its cleanup.
  useEffect(
    () =>
      navigation.addListener('focus', () => {
        setCode('');
        setMessage(null);
      }),
    [navigation],
  );

  const fail = (errorCode: string, text: string) => {
    analyticsService.trackNow('invite_code_claim_failed', SOURCE, { status: 'failed', errorCode });
    setMessage(text);
  };

  const claimCode = async () => {
    const [deviceId, deviceName] = await Promise.all([getDeviceId(), getDeviceName()]);
    const answer = await apiService.claimDeviceInvite(code, deviceId, deviceName, getDeviceType());
    if (!answer.success) {
      // hasOwn keeps names that objects inherit out of the lookup: 'toString' would otherwise be
      // found as a function and handed to t. An answer without an errorCode is looked up as '',
      // isn't found, and falls through to refusalText.
      const refusal = Object.hasOwn(REFUSALS, answer.errorCode ?? '') && REFUSALS[answer.errorCode!];
      fail('INVITE_CODE_REJECTED', refusal ? t(refusal) : refusalText(answer, 'invite.acceptFailed', t));
      return;
    }
    const entry = await enterSession(answer.data);
    // The throw is caught in claim, so the success event and the reset below are skipped and a
    // message appears.
    if (entry === 'failed') throw new Error('The session could not be entered');
    // Another sign-in got ahead of this one, so this claim neither reports a success nor moves the
    // user.
    if (entry === 'overtaken') return;
    analyticsService.trackNow('invite_code_claimed', SOURCE, { status: 'success' });
    resetToMain();
  };

  const claim = () => {
    // The button is disabled for a short code, but the field's onSubmit comes here too. With
    // '12345' the length is 5, so the message is set and no request is sent.
    if (code.length < CODE_LENGTH) return setMessage(t('invite.enterSixDigits'));
    void run(async () => {
      // Without the focus, the next tap selects the whole code.
      Keyboard.dismiss();
      // Takes away the message of the last attempt, so that a banner seen afterwards belongs to
      // this one.
      setMessage(null);
      await claimCode().catch(() => fail('INVITE_CODE_NETWORK_ERROR', t('common.networkError')));
    });
  };

  return { code, changeCode, busy, message, claim };
}

const styles = StyleSheet.create({
  head: { gap: 10, marginTop: 12, marginBottom: 8 },
  sub: { fontSize: 15, lineHeight: 22 },
  banner: { marginVertical: 0 },
  note: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  badge: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center' },
  noteText: { flex: 1 },
});
