/*
 * Draws a caption between two hairlines. The caption is the given label or the translated "or",
 * and its style and its capitals are both made from that same text.
 */
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { capitals } from '@/i18n/capitals';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { captionStyle } from '@/ui/captionStyle';
import { useRedesignTokens } from '@/ui/redesign';
import { FONT_SCALE, Fonts } from '@/ui/tokens';

/** Parts one way to sign in from the next. */
export function OrLine({ label, style }: { label?: string; style?: StyleProp<ViewStyle> }) {
  const { inkDim, lineStrong } = useRedesignTokens();
  const { t } = useTranslation();
  const text = label ?? t('common.or');
  const line = <View style={[styles.line, { backgroundColor: lineStrong }]} />;
  return (
    <View style={[styles.row, style]}>
      {line}
      <Text
        maxFontSizeMultiplier={FONT_SCALE.control}
        style={[styles.label, captionStyle(text, 0.9), { color: inkDim }]}
      >
        {capitals(text)}
      </Text>
      {line}
    </View>
  );
}

/**
 * The two lines share the width the caption leaves. A long caption shrinks and wraps, since each
 * line keeps at least 12 points and so stays visible.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, marginVertical: 20 },
  line: { flex: 1, minWidth: 12, height: StyleSheet.hairlineWidth },
  label: {
    flexShrink: 1,
    textAlign: 'center',
    fontSize: 11,
    lineHeight: 15,
    fontWeight: '600',
    fontFamily: Fonts.bodySemibold,
  },
});
