/*
 * Draws a row or grid of tiles that work as one radio group. The parent owns the choice: a tile
 * reports its id when pressed, and the mark moves once the parent passes that id back as the
 * chosen one. Generic ids keep the options, the choice and the callback to the same set of
 * strings.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon, type IconName } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts, radius } from '@/ui/tokens';

interface ChoiceTilesProps<T extends string> {
  /** Tells a screen reader what is chosen here. */
  label: string;
  options: readonly { id: T; icon: IconName; label: string }[];
  /**
   * Null leaves the whole group unchecked, as before the first choice.
   */
  chosen: T | null;
  disabled: boolean;
  /** How many stand side by side. */
  columns: 2 | 3;
  onChoose: (id: T) => void;
}

/** One choice among a few kinds of devices. */
export function ChoiceTiles<T extends string>(props: ChoiceTilesProps<T>) {
  const { label, options, chosen, disabled, columns, onChoose } = props;
  const { accent, accentInk, accentWash, card, ink, inkSoft, line } = useRedesignTokens();
  return (
    <View role="radiogroup" aria-label={label} style={styles.group}>
      {options.map((option) => {
        // Ids are compared, so they must be unique among the options; they also serve as React
        // keys.
        const isChosen = option.id === chosen;
        return (
          <Pressable
            key={option.id}
            role="radio"
            aria-label={option.label}
            aria-checked={isChosen}
            aria-disabled={disabled}
            disabled={disabled}
            onPress={() => onChoose(option.id)}
            style={({ pressed }) => [
              styles.tile,
              columns === 2 ? styles.half : styles.third,
              { backgroundColor: card, borderColor: line, opacity: disabled ? 0.6 : pressed ? 0.8 : 1 },
              isChosen && { backgroundColor: accentWash, borderColor: accent },
            ]}
          >
            <SvgIcon name={option.icon} size={22} color={isChosen ? accentInk : inkSoft} />
            <Text
              // A third of a narrow window is less than a long word needs in large text.
              maxFontSizeMultiplier={columns === 3 ? 1 : FONT_SCALE.dense}
              textBreakStrategy="balanced"
              style={[styles.label, { color: isChosen ? accentInk : ink }]}
            >
              {option.label}
            </Text>
          </Pressable>
        );
      })}
    </View>
  );
}

/**
 * Tiles wrap by their base width and then grow to fill the row. Two at 42% take 84% and a third
 * would need 126%, so it wraps; three at 28% also take 84%, and a fourth would need 112%. The rest
 * leaves room for the gaps of 10.
 */
const styles = StyleSheet.create({
  group: { flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  tile: {
    flexGrow: 1,
    minHeight: 76,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 7,
    paddingHorizontal: 6,
    paddingVertical: 12,
    borderWidth: 1.5,
    borderRadius: radius.md,
  },
  // A last tile without a neighbour stays as wide as the others.
  half: { flexBasis: '42%', maxWidth: '48.5%' },
  third: { flexBasis: '28%' },
  label: {
    textAlign: 'center',
    fontSize: 14,
    lineHeight: 18,
    fontWeight: '600',
    fontFamily: Fonts.bodyMedium,
  },
});
