/*
 * Draws the streak as a pressable pill with a flame and the number of days, with or without words.
 * The state picks the colours through streakTone, and what a press does is up to the caller.
 */
import { StyleSheet } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import { streakTone } from './tone';

interface StreakChipProps {
  days: number;
  state: string;
  /** Only the number, where another chip needs the room. */
  isShort?: boolean;
  onPress: () => void;
}

export function StreakChip({ days, state, isShort, onPress }: StreakChipProps) {
  const { t } = useTranslation();
  const tone = streakTone(state, useRedesignTokens());
  // A negative number is shown as 0, in the long form as in the short one.
  const count = Math.max(0, days);
  // Built for the short form too, because a screen reader gets the whole phrase even where only
  // the number is drawn.
  const text = `${count} ${t('streak.daysInRowLabel', { count })}`;
  return (
    <Pressable
      role="button"
      aria-label={text}
      onPress={onPress}
      hitSlop={{ top: 7, bottom: 7, left: 6, right: 6 }}
      style={({ pressed }) => [
        styles.chip,
        isShort && styles.whole,
        { backgroundColor: tone.wash, opacity: pressed ? 0.75 : 1 },
      ]}
    >
      <SvgIcon name="flame" size={15} color={tone.text} />
      <Text
        numberOfLines={1}
        maxFontSizeMultiplier={FONT_SCALE.dense}
        style={[styles.text, { color: tone.text }]}
      >
        {isShort ? count : text}
      </Text>
    </Pressable>
  );
}

/**
 * The chip is at least 30 high and its hitSlop adds 7 above and below, which makes 44. It may
 * shrink in a row, unless `whole` overrides that for the short form.
 */
const styles = StyleSheet.create({
  chip: {
    flexShrink: 1,
    minHeight: 30,
    paddingStart: 9,
    paddingEnd: 12,
    borderRadius: 15,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
  },
  whole: { flexShrink: 0 },
  text: {
    flexShrink: 1,
    fontSize: 13,
    lineHeight: 18,
    fontWeight: '700',
    fontFamily: Fonts.bodySemibold,
    fontVariant: ['tabular-nums'],
  },
});
