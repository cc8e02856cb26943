import { isRouteAvailable } from '@/app/routes';
import { useTranslation } from '@/i18n/useTranslation';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRText } from '@/ui/CRText';

interface NoAccessCardProps {
  isTrafficEnded: boolean;
  isGuestMode: boolean;
  onChoosePlan: () => void;
}

/** Stands in the place of the list for a user who can't connect. */
export function NoAccessCard({ isTrafficEnded, isGuestMode, onChoosePlan }: NoAccessCardProps) {
  const { t } = useTranslation();
  const reason = isTrafficEnded
    ? 'trafficEndedTitle'
    : isGuestMode
      ? 'trialEndedTitle'
      : 'noSubscriptionTitle';
  return (
    <CRCard style={{ gap: 10 }}>
      <CREyebrow>{t(`locations.${reason}`)}</CREyebrow>
      <CRText tone="primary">
        {t(isTrafficEnded ? 'locations.trafficEndedNeedsPlan' : 'locations.needsSubscription')}
      </CRText>
      {isRouteAvailable('GrowthOffer') ? (
        <CRButton title={t('common.choosePlan')} onPress={onChoosePlan} />
      ) : null}
    </CRCard>
  );
}
