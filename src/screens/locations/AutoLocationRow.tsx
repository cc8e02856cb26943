/*
 * Draws the list row that stands for the automatic choice of a location. It keeps no state: the
 * caller passes in selection and lock, and hears of a press through the callback. The lock takes
 * precedence over the selection in what is drawn, though not in what a screen reader is told.
 */
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { CRSelectionMark } from '@/ui/CRSelectionMark';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { useLargeText } from '@/ui/textScaling';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import { useRowStyle } from '@/ui/rowStyle';

interface AutoLocationRowProps {
  isSelected: boolean;
  last: boolean;
  isLocked?: boolean;
  /**
   * Called for a locked row too, as the row never disables itself: the caller decides where such a
   * press leads.
   */
  onPress: () => void;
}

/** Leaves the choice to the application. */
export function AutoLocationRow({ isSelected, last, isLocked = false, onPress }: AutoLocationRowProps) {
  const { t } = useTranslation();
  const { ink, inkSoft, inkDim, accentInk, accentWash, card } = useRedesignTokens();
  // Without the disc the texts gain its 42 points and the gap of 12.
  const large = useLargeText();
  // A row that is selected and locked gets no highlight and a lock instead of the mark, but keeps
  // aria-selected.
  const isHighlighted = isSelected && !isLocked;
  // The row is styled as the first of its group whatever the caller does, so it has to stand on
  // top.
  const rowStyle = useRowStyle({ first: true, last, isDimmed: isLocked, isHighlighted });
  return (
    <Pressable
      role="button"
      aria-selected={isSelected}
      onPress={onPress}
      style={({ pressed }) => [rowStyle, styles.row, pressed && styles.pressed]}
    >
      {large ? null : (
        <View style={[styles.disc, { backgroundColor: isHighlighted ? card : accentWash }]}>
          <SvgIcon name="zap" size={20} color={accentInk} />
        </View>
      )}
      <View style={styles.texts}>
        <Text
          numberOfLines={2}
          maxFontSizeMultiplier={FONT_SCALE.display}
          style={[styles.title, { color: ink }]}
        >
          {t('locations.autoFastest')}
        </Text>
        <Text
          numberOfLines={3}
          maxFontSizeMultiplier={FONT_SCALE.display}
          style={[styles.detail, { color: inkSoft }]}
        >
          {t('locations.autoFastestSub')}
        </Text>
      </View>
      {isLocked ? (
        <SvgIcon name="lock" size={18} color={inkDim} />
      ) : (
        <CRSelectionMark selected={isSelected} />
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { gap: 12, paddingStart: 14, paddingEnd: 16, paddingVertical: 9 },
  pressed: { opacity: 0.7 },
  disc: { width: 42, height: 42, borderRadius: 21, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, gap: 2 },
  title: { fontSize: 16, lineHeight: 22, fontWeight: '600', fontFamily: Fonts.bodySemibold },
  detail: { fontSize: 13, lineHeight: 18, fontFamily: Fonts.body },
});
