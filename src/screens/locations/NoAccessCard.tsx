/*
 * Explains in one card why no location can be chosen and offers a button to get a plan. It keeps
 * no state: two flags pick the texts, and the caller decides what the button opens.
 */
import { StyleSheet } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRText } from '@/ui/CRText';
import { IconDisc } from '@/ui/IconDisc';

interface NoAccessCardProps {
  isTrafficEnded: boolean;
  isGuestMode: boolean;
  onChoosePlan: () => void;
}

/** Stands in the place of the list for a user who can't connect. */
export function NoAccessCard({ isTrafficEnded, isGuestMode, onChoosePlan }: NoAccessCardProps) {
  const { t } = useTranslation();
  // Used-up traffic wins when both flags are set. The result completes a key, so trialEndedTitle
  // becomes locations.trialEndedTitle. The sentence below knows two cases only: guests and users
  // without a subscription read the same one.
  const reason = isTrafficEnded
    ? 'trafficEndedTitle'
    : isGuestMode
      ? 'trialEndedTitle'
      : 'noSubscriptionTitle';
  return (
    <CRCard padding={24} style={styles.card}>
      <IconDisc name="lock" style={styles.icon} />
      <CREyebrow style={styles.text}>{t(`locations.${reason}`)}</CREyebrow>
      <CRText tone="primary" style={styles.text}>
        {t(isTrafficEnded ? 'locations.trafficEndedNeedsPlan' : 'locations.needsSubscription')}
      </CRText>
      <CRButton title={t('common.choosePlan')} onPress={onChoosePlan} style={styles.action} />
    </CRCard>
  );
}

const styles = StyleSheet.create({
  card: { alignItems: 'center', gap: 10, marginTop: 6 },
  icon: { marginBottom: 4 },
  text: { textAlign: 'center' },
  action: { alignSelf: 'stretch', marginTop: 8 },
});
