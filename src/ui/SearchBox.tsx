/*
 * Draws a search field with a magnifier in front and, once something is typed, a button that
 * clears it. The text lives with the owner: typing and clearing both go through `onChange`, and
 * the field shows what comes back in `text`. Nothing is delayed or trimmed here, so an owner that
 * queries a server has to space out the calls itself.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { useTranslation } from '@/i18n/useTranslation';
import { TextInput } from '@/platform/text';
import { useRedesignTokens } from './redesign';
import { SvgIcon } from './SvgIcon';
import { FONT_SCALE, Fonts, radius } from './tokens';

interface SearchBoxProps {
  text: string;
  /** Says what is looked for. */
  placeholder: string;
  onChange: (text: string) => void;
}

export function SearchBox({ text, placeholder, onChange }: SearchBoxProps) {
  const { t } = useTranslation();
  const { card, line, ink, inkDim } = useRedesignTokens();
  // The placeholder doubles as the spoken name, because it vanishes from sight as soon as there is
  // text. Clearing reports an empty string, which also takes the button away.
  return (
    <View style={[styles.box, { backgroundColor: card, borderColor: line }]}>
      <SvgIcon name="search" size={18} color={inkDim} />
      <TextInput
        value={text}
        onChangeText={onChange}
        placeholder={placeholder}
        placeholderTextColor={inkDim}
        aria-label={placeholder}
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
 * The clear button is 28 wide and its `hitSlop` adds 8 on each side, so 44 can be touched.
 * `minWidth: 0` lets a long text shrink inside the row and not push that button out.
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
