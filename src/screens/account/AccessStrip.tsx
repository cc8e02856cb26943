import { StyleSheet, View } from 'react-native';
import { Text } from '@/platform/text';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts, radius } from '@/ui/tokens';

interface AccessStripProps {
  text: string;
  isWay: boolean;
  /** The card around it already has the strip's usual colour. */
  onWash?: boolean;
}

/** What to do about the access, at the foot of a card. When the user can do nothing, it tells who can. */
export function AccessStrip({ text, isWay, onWash = false }: AccessStripProps) {
  const { accent, accentInk, accentWash, card, onAccent } = useRedesignTokens();
  const fill = !onWash ? accentWash : isWay ? accent : card;
  const color = onWash && isWay ? onAccent : accentInk;
  return (
    <View style={[styles.strip, { backgroundColor: fill }]}>
      <Text
        numberOfLines={isWay ? 1 : undefined}
        maxFontSizeMultiplier={FONT_SCALE.control}
        style={[styles.text, { color }]}
      >
        {text}
      </Text>
      {isWay ? <SvgIcon name="chevron-right" size={18} color={color} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  strip: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    marginTop: 12,
    paddingHorizontal: 14,
    paddingVertical: 10,
    borderRadius: radius.sm,
  },
  text: { flex: 1, fontSize: 14, lineHeight: 19, fontWeight: '600', fontFamily: Fonts.bodySemibold },
});
