import { StyleSheet, View } from 'react-native';
import { useNetworkStatus } from '@/core/reachability';
import { useTranslation } from '@/i18n/useTranslation';
import { useWindowMetrics } from '@/platform/appearance';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { Text } from '@/platform/text';
import { Fonts } from '@/ui/tokens';

/** Over every screen while the device has no network. Takes no touches, and leaves the back button in sight. */
export function OfflineBanner() {
  const { t } = useTranslation();
  const { top } = useSafeAreaInsets();
  const { width } = useWindowMetrics();
  const isOnline = useNetworkStatus();
  if (isOnline) return null;
  return (
    <View style={[styles.area, { top: top + 6, end: width < 390 ? 12 : BESIDE_BACK }]}>
      <View role="alert" style={styles.pill}>
        <Text numberOfLines={1} maxFontSizeMultiplier={1.2} style={styles.text}>
          {t('common.offlineMode')}
        </Text>
      </View>
    </View>
  );
}

/** The page's edge, the button and a gap. */
const BESIDE_BACK = 74;

const styles = StyleSheet.create({
  area: {
    position: 'absolute',
    start: BESIDE_BACK,
    zIndex: 999,
    alignItems: 'center',
    pointerEvents: 'none',
  },
  pill: {
    maxWidth: '100%',
    paddingHorizontal: 12,
    paddingVertical: 7,
    borderRadius: 16,
    backgroundColor: 'rgba(20,20,20,0.85)',
  },
  text: { color: '#FFFFFF', fontSize: 12, lineHeight: 16, fontWeight: '600', fontFamily: Fonts.bodySemibold },
});
