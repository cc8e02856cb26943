/*
 * Draws the card that names the current location and leads to another screen when pressed.
 * Everything shown is derived from the props on each render, and no state is kept here. For the
 * icon and the title a known location comes first, then automatic mode, and shimmers stand in
 * while a choice is still pending. The press looks at access first: with it the locations list
 * opens, without it an offer does.
 */
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { getLocationTitle } from '@/servers/countries';
import type { Location } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { CRCard } from '@/ui/CRCard';
import { CRChip } from '@/ui/CRChip';
import { CRFlag } from '@/ui/CRFlag';
import { useRedesignTokens } from '@/ui/redesign';
import { Shimmer } from '@/ui/Shimmer';
import { SvgIcon } from '@/ui/SvgIcon';
import { Fonts } from '@/ui/tokens';

interface LocationCardProps {
  location: Location | null;
  isAutomatic: boolean;
  isChoosing: boolean;
  hasVpnAccess: boolean;
  isTrafficExhausted: boolean;
}

/** Where the tunnel goes, and the way to another place. */
export function LocationCard(props: LocationCardProps) {
  const { location, isAutomatic, isChoosing, hasVpnAccess, isTrafficExhausted } = props;
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { accentInk, accentWash, ink, inkSoft, inkDim } = useRedesignTokens();

  const open = () => {
    if (hasVpnAccess) {
      // Without a location the id is undefined, so the route then carries no selection.
      navigation.navigate('Locations', { selectedLocationId: location?.id });
      return;
    }
    // Offer and context hang on the same flag and must change together: exhausted traffic gives
    // addon_3gb with traffic_limit, otherwise annual goes with free_banner.
    navigation.navigate('GrowthOffer', {
      offerId: isTrafficExhausted ? 'addon_3gb' : 'annual',
      context: isTrafficExhausted ? 'traffic_limit' : 'free_banner',
      source: 'home_location_card',
    });
  };

  // Outside automatic mode the second entry is false; the filter drops it, so no stray separator
  // follows the first part.
  const caption = [t('home.location'), isAutomatic && t('common.auto')].filter(Boolean).join(' · ');
  const title = location
    ? getLocationTitle(location)
    : t(isAutomatic ? 'locations.autoFastest' : 'home.chooseServer');
  // Shimmers replace both icon and title here. Once isChoosing is false and there is still no
  // location, the flag falls back to the code 'xx' and the title to 'home.chooseServer'.
  const isUnknown = isChoosing && !location && !isAutomatic;
  return (
    <Pressable role="button" onPress={open} style={({ pressed }) => pressed && styles.pressed}>
      <CRCard padding={14} style={styles.card}>
        {isUnknown ? (
          <Shimmer width={36} height={36} borderRadius={18} />
        ) : isAutomatic && !location ? (
          <View style={[styles.automatic, { backgroundColor: accentWash }]}>
            <SvgIcon name="zap" size={18} color={accentInk} />
          </View>
        ) : (
          <CRFlag size={36} code={location?.countryCode.toLowerCase() || 'xx'} emoji={location?.emoji} />
        )}
        <View style={styles.texts}>
          <Text numberOfLines={1} style={[styles.caption, { color: inkSoft }]}>
            {caption}
          </Text>
          {isUnknown ? (
            <View style={styles.unknown}>
              <Shimmer width="45%" height={14} />
            </View>
          ) : (
            <Text numberOfLines={2} style={[styles.title, { color: ink }]}>
              {title}
            </Text>
          )}
        </View>
        {location?.isLte ? <CRChip tone="accent">{t('locations.lteLocation')}</CRChip> : null}
        <SvgIcon name="chevron-right" size={18} color={inkDim} />
      </CRCard>
    </Pressable>
  );
}

/**
 * The box around the title shimmer is 22 high, the same as one title line, so the text can replace
 * it without a jump.
 */
const styles = StyleSheet.create({
  pressed: { opacity: 0.85 },
  card: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: 70 },
  automatic: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1 },
  caption: { fontSize: 12.5, lineHeight: 17, fontFamily: Fonts.body },
  unknown: { height: 22, justifyContent: 'center' },
  title: { fontSize: 16, lineHeight: 22, fontWeight: '600', fontFamily: Fonts.bodySemibold },
});
