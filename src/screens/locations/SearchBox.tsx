/*
 * Draws a search field whose text belongs to the caller: typing and clearing both go through
 * onChange, and the field shows whatever comes back as text. The clear button exists only while
 * there is text.
 */
import { Pressable, StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { TextInput } from '@/platform/text';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts, radius } from '@/ui/tokens';

interface SearchBoxProps {
  text: string;
  /**
   * Gets the full new text, not the change; the clear button sends an empty one.
   */
  onChange: (text: string) => void;
}

export function SearchBox({ text, onChange }: SearchBoxProps) {
  const { t } = useTranslation();
  const { card, line, ink, inkDim } = useRedesignTokens();
  return (
    <View style={[styles.box, { backgroundColor: card, borderColor: line }]}>
      <SvgIcon name="search" size={18} color={inkDim} />
      <TextInput
        value={text}
        onChangeText={onChange}
        placeholder={t('locations.searchPlaceholder')}
        placeholderTextColor={inkDim}
        aria-label={t('locations.searchPlaceholder')}
        returnKeyType="search"
        autoCorrect={false}
        maxFontSizeMultiplier={FONT_SCALE.control}
        style={[styles.input, { color: ink }]}
      />
      {text ? (
        <Pressable
          role="button"
          aria-label={t('locations.clearSearch')}
          hitSlop={8}
          onPress={() => onChange('')}
          style={styles.clear}
        >
          <SvgIcon name="x" size={18} color={inkDim} />
        </Pressable>
      ) : null}
    </View>
  );
}

/**
 * The box has a minimum height, so it can grow with larger fonts. minWidth 0 lets the input shrink
 * and leaves room for the clear button, whose 28 points plus a hitSlop of 8 on each side give a
 * touch area of 44.
 */
const styles = StyleSheet.create({
  box: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 14,
    borderRadius: radius.md,
    borderWidth: StyleSheet.hairlineWidth,
  },
  input: { flex: 1, minWidth: 0, paddingVertical: 10, fontSize: 16, fontFamily: Fonts.body },
  clear: { width: 28, height: 28, alignItems: 'center', justifyContent: 'center' },
});
