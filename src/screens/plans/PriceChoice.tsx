/*
 * Draws one option of a price list: a radio circle, a name with smaller lines under it, and the
 * price at the far end with an optional note beneath. It keeps no state: the parent says whether
 * the option is selected and reacts to onPress, so releasing the other options is the parent's
 * work. PriceDetail sets the smaller lines; Savings is a ready-made text that a caller can pass as
 * the note.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { useTextWidth } from '@/ui/textScaling';
import { FONT_SCALE, Fonts, radius } from '@/ui/tokens';

interface PriceChoiceProps {
  title: string;
  /**
   * A false entry is skipped, so a caller can write a condition in place. Each text is also its
   * React key, so two equal texts in one choice would clash.
   */
  details?: (string | false)[];
  /**
   * When this is undefined the whole price block is left out, and the note with it.
   */
  price?: string;
  /** Stands under the price. */
  note?: ReactNode;
  isSelected: boolean;
  disabled?: boolean;
  onPress: () => void;
}

/** One of several things to buy, with its price. */
export function PriceChoice(props: PriceChoiceProps) {
  const { title, details = [], price, note, isSelected, disabled = false, onPress } = props;
  const { accent, accentInk, accentWash, card, ink, inkDim, lineStrong } = useRedesignTokens();
  // Makes the row wrap: the texts have a flex basis of 0, so without a minimum width they would be
  // squeezed beside a wide price instead of sending it to the next line.
  const nameWidth = useTextWidth(84);
  return (
    <Pressable
      role="radio"
      aria-checked={isSelected}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.option,
        { backgroundColor: isSelected ? accentWash : card, borderColor: isSelected ? accent : lineStrong },
        disabled && styles.unavailable,
        pressed && styles.pressed,
      ]}
    >
      <SvgIcon
        name={isSelected ? 'check-circle' : 'circle'}
        size={22}
        color={isSelected ? accentInk : inkDim}
      />
      <View style={[styles.texts, { minWidth: nameWidth }]}>
        <CRText tone="primary" strong style={styles.title}>
          {/* "1 month" stays in one line. */}
          {title.replace(/(\d) /g, '$1\u00a0')}
        </CRText>
        {details.map((detail) => detail && <PriceDetail key={detail}>{detail}</PriceDetail>)}
      </View>
      {price === undefined ? null : (
        <View style={styles.price}>
          <Text maxFontSizeMultiplier={FONT_SCALE.control} style={[styles.amount, { color: ink }]}>
            {price}
          </Text>
          {note}
        </View>
      )}
    </Pressable>
  );
}

/** The smaller text of a choice. */
export function PriceDetail({ children }: { children: string }) {
  return <CRText style={styles.detail}>{children}</CRText>;
}

/** How much less this costs than another choice. */
export function Savings({ percent, label }: { percent: number; label?: string }) {
  // The number is printed as given, 33 as "−33%", so a caller with nothing saved leaves the
  // element out.
  const { good } = useRedesignTokens();
  return (
    <Text aria-label={label} style={[styles.savings, { color: good }]}>
      {`−${percent}%`}
    </Text>
  );
}

const styles = StyleSheet.create({
  option: {
    minHeight: 64,
    flexDirection: 'row',
    // With large text the price goes below the name rather than break it.
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    columnGap: 12,
    rowGap: 4,
    paddingVertical: 10,
    paddingHorizontal: 14,
    borderRadius: radius.md,
    borderWidth: 1.5,
  },
  unavailable: { opacity: 0.55 },
  pressed: { opacity: 0.8 },
  texts: { flex: 1 },
  title: { fontSize: 16, lineHeight: 21 },
  detail: { fontSize: 13, lineHeight: 18 },
  price: { alignItems: 'flex-end', marginStart: 'auto' },
  amount: { fontSize: 21, lineHeight: 26, fontWeight: '700', fontFamily: Fonts.displayBold },
  savings: { fontSize: 13, lineHeight: 18, fontWeight: '700', fontFamily: Fonts.bodySemibold },
});
