import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { LeftToRight } from '@/platform/layoutDirection';
import { Text, TextInput } from '@/platform/text';
import { editedCode, normalizeCodeInput, sentByEnter } from './codeInput';
import { CRCodeCaret } from './CRCodeCaret';
import { useRedesignTokens } from './redesign';
import { Fonts, radius } from './tokens';

interface CRCodeInputProps {
  value: string;
  /** Gets every change, digits only. */
  onChangeText: (digits: string) => void;
  length?: number;
  /** Fixed text before the boxes. */
  prefix?: string;
  autoFocus?: boolean;
  /** Enter was pressed after a whole code. */
  onSubmit?: () => void;
}

/** A one-time code as a row of boxes under one invisible input, which takes typing, pasting and autofill. */
export function CRCodeInput(props: CRCodeInputProps) {
  const { value, onChangeText, length = 6, prefix, autoFocus, onSubmit } = props;
  const { accent, ink, inkSoft, card, sunken, line, lineStrong } = useRedesignTokens();
  const { t } = useTranslation();
  const digits = normalizeCodeInput(value, length);
  const isWhole = digits.length === length;
  const progress = t('codeInput.progress', { count: digits.length, total: length });

  const boxes = Array.from({ length: Math.max(0, length) }, (_, index) => {
    const digit = digits[index];
    const isNext = index === digits.length;
    const border = digit ? lineStrong : isNext ? accent : line;
    return (
      <View key={index} style={[styles.box, { backgroundColor: digit ? card : sunken, borderColor: border }]}>
        {digit ? <Text style={[styles.digit, { color: ink }]}>{digit}</Text> : null}
        {isNext ? <CRCodeCaret color={accent} /> : null}
      </View>
    );
  });

  return (
    <View>
      <LeftToRight aria-hidden style={styles.row}>
        {prefix ? <Text style={[styles.digit, styles.prefix, { color: inkSoft }]}>{prefix}</Text> : null}
        {boxes}
      </LeftToRight>
      <TextInput
        value={digits}
        onChangeText={(text) => onChangeText(editedCode(digits, text, length))}
        autoFocus={autoFocus}
        aria-label={t('auth.verificationCode')}
        accessibilityValue={{ text: progress }}
        aria-valuetext={progress}
        keyboardType="number-pad"
        textContentType="oneTimeCode"
        autoComplete="one-time-code"
        importantForAutofill="yes"
        autoCorrect={false}
        spellCheck={false}
        // A whole code that still stands here was refused: typing replaces it.
        selectTextOnFocus={isWhole}
        {...sentByEnter(isWhole, onSubmit)}
        caretHidden
        selectionColor="transparent"
        style={styles.input}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 9,
  },
  box: {
    flex: 1,
    maxWidth: 54,
    height: 56,
    borderRadius: radius.md,
    borderWidth: 1.5,
    alignItems: 'center',
    justifyContent: 'center',
  },
  digit: {
    fontSize: 22,
    lineHeight: 28,
    fontWeight: '800',
    fontFamily: Fonts.monoBold,
    fontVariant: ['tabular-nums'],
  },
  prefix: { marginEnd: 2 },
  // Covers the row, so that a tap anywhere reaches it. Autofill passes over what can't be seen at all.
  input: {
    ...StyleSheet.absoluteFill,
    opacity: 0.02,
    fontSize: 16,
    color: 'transparent',
    backgroundColor: 'transparent',
  },
});
