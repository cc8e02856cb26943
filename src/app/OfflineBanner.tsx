import { useNetworkStatus } from '@/core/reachability';
import { useTranslation } from '@/i18n/useTranslation';
import { PILL_COLORS, PillArea, pillStyle, PillText } from './PillArea';
import { useCurrentRoute } from './useCurrentRoute';
import { LiveRegion } from '@/ui/LiveRegion';

/** Over every screen while the device has no network, but for the home tab, whose own headline says it. */
export function OfflineBanner() {
  const { t } = useTranslation();
  const isOnline = useNetworkStatus();
  const route = useCurrentRoute();
  if (isOnline || route === 'Home') return null;
  return (
    <PillArea inert level={999}>
      <LiveRegion role="alert" style={[pillStyle, { backgroundColor: PILL_COLORS.info }]}>
        <PillText text={t('common.offlineMode')} lines={2} />
      </LiveRegion>
    </PillArea>
  );
}
