import { View } from 'react-native';
import { useNetworkStatus } from '@/core/reachability';
import { useTranslation } from '@/i18n/useTranslation';
import { PILL_COLORS, PillArea, pillStyle, PillText } from './PillArea';

/** Over every screen while the device has no network. */
export function OfflineBanner() {
  const { t } = useTranslation();
  if (useNetworkStatus()) return null;
  return (
    <PillArea inert level={999}>
      <View role="alert" style={[pillStyle, { backgroundColor: PILL_COLORS.info }]}>
        <PillText text={t('common.offlineMode')} lines={2} />
      </View>
    </PillArea>
  );
}
