/*
 * Draws options as joined buttons of equal width, of which the one equal to `value` is filled with
 * the accent colour. The choice isn't stored here: a press hands the option's value to `onChange`,
 * and the filling moves when the owner passes it back. For a screen reader the row is a radio
 * group named by `label`, and its segments are radio buttons.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { useRedesignTokens } from './redesign';
import { FONT_SCALE, Fonts } from './tokens';

/**
 * `T` is the union of the option values, so the owner gets back its own type and not a bare
 * string. Values serve as React keys and must differ from one another.
 */
interface SegmentedControlProps<T extends string> {
  /** `name` is what a screen reader says in place of a label that is cut short. */
  options: readonly { value: T; label: string; name?: string }[];
  value: T;
  onChange: (value: T) => void;
  /** What is chosen here. */
  label: string;
  /** "lg" where the choice is the page's concern. */
  size?: 'lg' | 'md';
}

/** A choice between a few short words, all of them in sight. */
export function SegmentedControl<T extends string>(props: SegmentedControlProps<T>) {
  const { options, value, onChange, label, size = 'md' } = props;
  const large = size === 'lg';
  const { accent, onAccent, card, ink, lineStrong } = useRedesignTokens();
  return (
    <View role="radiogroup" aria-label={label} style={styles.row}>
      {options.map((option, index) => {
        // A `value` that matches no option leaves every segment unchosen. A press on the chosen
        // segment is reported too, so `onChange` must bear getting the present value.
        const isChosen = option.value === value;
        // The first and last styles are tested separately, so a single option gets both and is
        // round at all four corners. A long label shrinks to no less than 0.76 of its size, 13 to
        // about 9.9, before it is cut.
        return (
          <Pressable
            key={option.value}
            role="radio"
            aria-label={option.name}
            aria-checked={isChosen}
            onPress={() => onChange(option.value)}
            style={({ pressed }) => [
              styles.segment,
              large && styles.largeSegment,
              index === 0 ? styles.first : styles.joined,
              index === options.length - 1 && styles.last,
              {
                backgroundColor: isChosen ? accent : card,
                borderColor: isChosen ? accent : lineStrong,
                opacity: pressed ? 0.8 : 1,
              },
            ]}
          >
            <Text
              numberOfLines={1}
              adjustsFontSizeToFit
              minimumFontScale={0.76}
              maxFontSizeMultiplier={large ? FONT_SCALE.control : FONT_SCALE.dense}
              style={[styles.label, large && styles.largeLabel, { color: isChosen ? onAccent : ink }]}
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
 * Only the outer corners of the row take this radius; where two segments meet they stay square.
 */
const RADIUS = 10;

/**
 * Each segment has a border of 1, and `joined` pulls it back by 1, so that neighbours share one
 * line and don't show a double one. Start and end in place of left and right keep the round
 * corners outside when the layout runs from right to left.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignSelf: 'stretch' },
  segment: {
    flex: 1,
    minHeight: 40,
    paddingHorizontal: 6,
    paddingVertical: 8,
    borderWidth: 1,
    alignItems: 'center',
    justifyContent: 'center',
  },
  largeSegment: { minHeight: 48 },
  joined: { marginStart: -1 },
  first: { borderTopStartRadius: RADIUS, borderBottomStartRadius: RADIUS },
  last: { borderTopEndRadius: RADIUS, borderBottomEndRadius: RADIUS },
  label: { fontSize: 13, lineHeight: 18, fontWeight: '600', fontFamily: Fonts.bodySemibold },
  largeLabel: { fontSize: 15, lineHeight: 20 },
});
