/*
 * Draws one location of the list, with its flag, title, details and a star for favourites. The
 * flags passed in are first reduced to whether the row is refused, dimmed or marked, and the
 * styles, texts and icons follow from these. Two separate press areas lie side by side, so that a
 * press on the star doesn't also choose the location. Presses are handed to the caller, even from
 * a dimmed row.
 */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { getLocationTitle } from '@/servers/countries';
import type { Location } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { CRChip } from '@/ui/CRChip';
import { CRFlag } from '@/ui/CRFlag';
import { CRSelectionMark } from '@/ui/CRSelectionMark';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import { useRowStyle } from '@/ui/rowStyle';
import { isUsable } from './locationSections';

interface LocationRowProps {
  item: Location;
  isSelected: boolean;
  isPinging: boolean;
  first: boolean;
  last: boolean;
  isFavorite: boolean;
  isLocked?: boolean;
  /**
   * Also called for locked and refused rows, so the caller has to check before it connects.
   */
  onPress: (location: Location) => void;
  onToggleFavorite: (id: string) => void;
}

/**
 * The memo compares props shallowly. Both callbacks are given the location or its id, so one
 * stable function can serve all rows; a new function at each render of the list would draw every
 * row again.
 */
export const LocationRow = memo(function LocationRow(props: LocationRowProps) {
  const { item, isSelected, isPinging, first, last, isFavorite, isLocked = false } = props;
  const { t } = useTranslation();
  const { ink, inkSoft, inkDim, accent } = useRedesignTokens();
  const isRefused = !isUsable(item);
  const isDimmed = isLocked || isRefused;
  // A chosen location that is locked or refused shows no mark, yet is still announced as selected.
  const isMarked = isSelected && !isDimmed;
  const rowStyle = useRowStyle({ first, last, isDimmed, isHighlighted: isMarked });
  const title = getLocationTitle(item);
  // Compared with undefined, so that a ping of 0 counts as measured. A refused location shows no
  // ping even if it has one.
  const isMeasured = item.ping !== undefined && !isRefused;
  // A known ping stays visible while a new one is taken; the dots appear only where there is none.
  // An empty text leaves out the chip.
  const ping = isMeasured ? `${item.ping} ${t('common.ms')}` : isPinging && !isRefused ? '...' : '';
  const refusal = isRefused ? t('locations.notInThisVersion') : '';
  // Only a measured ping is read out, not the dots. A refused row is never measured, so the
  // refusal can't hide a ping.
  const label = isMeasured ? t('locations.connectionPointPing', { ping }) : refusal;
  return (
    <View style={rowStyle}>
      <Pressable
        role="button"
        aria-label={label ? `${title}, ${label}` : title}
        aria-selected={isSelected}
        onPress={() => props.onPress(item)}
        style={({ pressed }) => [styles.main, isLocked && styles.withoutStar, pressed && styles.pressed]}
      >
        <CRFlag size={42} code={item.countryCode} emoji={item.emoji} />
        <View style={styles.texts}>
          <Text
            numberOfLines={2}
            maxFontSizeMultiplier={FONT_SCALE.display}
            style={[styles.title, { color: ink }]}
          >
            {title}
          </Text>
          {refusal ? <Text style={[styles.note, { color: inkSoft }]}>{refusal}</Text> : null}
          {item.isLte || ping || isMarked ? (
            <View style={styles.details}>
              {item.isLte ? (
                <Text style={[styles.note, { color: inkSoft }]}>{t('locations.lteLocation')}</Text>
              ) : null}
              {ping ? <CRChip tone={pingTone(item.ping)}>{ping}</CRChip> : null}
              {/* The mark stands here because it would break long names beside the title. */}
              {isMarked ? <CRSelectionMark selected /> : null}
            </View>
          ) : null}
        </View>
        {isLocked && !isRefused ? <SvgIcon name="lock" size={18} color={inkDim} /> : null}
      </Pressable>
      {isLocked ? null : (
        <Pressable
          role="button"
          aria-label={t(isFavorite ? 'locations.removeFavorite' : 'locations.addFavorite')}
          aria-selected={isFavorite}
          onPress={() => props.onToggleFavorite(item.id)}
          style={({ pressed }) => [styles.star, pressed && styles.pressed]}
        >
          <SvgIcon name="star" size={20} color={isFavorite ? accent : inkDim} filled={isFavorite} />
        </Pressable>
      )}
    </View>
  );
});

/**
 * The limits belong to the slower tone: 89 is good, 90 and 159 are warn, 160 is danger. Undefined
 * comes from the chip with the dots.
 */
function pingTone(ping: number | undefined) {
  if (ping === undefined) return 'neutral';
  if (ping < 90) return 'good';
  return ping < 160 ? 'warn' : 'danger';
}

const styles = StyleSheet.create({
  main: {
    flex: 1,
    alignSelf: 'stretch',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingStart: 14,
    paddingVertical: 9,
  },
  withoutStar: { paddingEnd: 16 },
  pressed: { opacity: 0.7 },
  texts: { flex: 1, gap: 4 },
  title: { fontSize: 16, lineHeight: 22, fontWeight: '600', fontFamily: Fonts.bodySemibold },
  details: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  note: { fontSize: 13, lineHeight: 18, fontFamily: Fonts.body },
  star: { width: 48, alignSelf: 'stretch', alignItems: 'center', justifyContent: 'center' },
});
