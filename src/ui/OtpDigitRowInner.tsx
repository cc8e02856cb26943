/*
 * Draws a one-time code as a row of cells over which one invisible text input is laid. The input
 * takes the typing, pasting and autofill, while the cells only picture the digits and the typing
 * position. The code itself belongs to the owner: `value` comes in, is reduced to digits, and a
 * changed result goes out through `onChange`. Only the focus is kept here, since it decides
 * whether a cell is marked.
 */
import { memo, useEffect, useRef, useState } from 'react';
import { StyleSheet, View, type ViewStyle } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { useTranslation } from '@/i18n/useTranslation';
import { LeftToRight } from '@/platform/layoutDirection';
import { Text, TextInput, type TextInputRef } from '@/platform/text';
import { normalizeCodeInput, sentByEnter } from './codeInput';
import { useTheme } from './theme';
import { Fonts, radius, spacing } from './tokens';

interface OtpDigitRowProps {
  length?: number;
  value: string;
  /** Gets the digits when they really changed: other typing reports nothing. */
  onChange: (digits: string) => void;
  autoFocus?: boolean;
  /** Enter was pressed after a whole code. */
  onSubmit?: () => void;
  variant?: 'default' | 'invite';
}

/**
 * How long automatic focus waits after the row has mounted, in milliseconds.
 */
const FOCUS_DELAY_MS = 180;

/**
 * A one-time code as digit cells, with the cell at the typing position marked while the input has the focus. It
 * tells real changes only, for codes that are sent as soon as they are whole; elsewhere take `CRCodeInput`.
 */
export const OtpDigitRowInner = memo(function OtpDigitRowInner(props: OtpDigitRowProps) {
  const { length = 6, value, onChange, autoFocus = false, onSubmit, variant = 'default' } = props;
  const { t } = useTranslation();
  const input = useRef<TextInputRef>(null);
  const [focused, setFocused] = useState(false);
  // Cells, progress text, input and comparison all use this cleaned form, so a `value` of "12-3"
  // counts as three digits everywhere.
  const digits = normalizeCodeInput(value, length);
  // The marked cell is the next empty one: after 3 digits it is index 3. A whole code of 6 would
  // give index 6, which no cell has, so the mark stays on the last one, 5. Without focus, -1
  // matches no cell.
  const active = focused ? Math.min(digits.length, length - 1) : -1;
  const progress = t('codeInput.progress', { count: digits.length, total: length });

  // Leaving the screen or turning `autoFocus` off within the delay clears the timer, so a late
  // focus can't open the keyboard for a row that no longer wants it.
  useEffect(() => {
    if (!autoFocus) return;
    const timer = setTimeout(() => input.current?.focus(), FOCUS_DELAY_MS);
    return () => clearTimeout(timer);
  }, [autoFocus]);

  const change = (text: string) => {
    const next = normalizeCodeInput(text, length);
    // With "123456" in place, typing a seventh digit is cut back to "123456" and stays silent. An
    // owner that sends each whole code it hears of would otherwise send the same one twice.
    if (next !== digits) onChange(next);
  };

  // The invite look wins over the length. Otherwise up to 6 cells are regular, and a longer code,
  // of 8 for example, gets the narrower ones.
  const shape = variant === 'invite' ? 'invite' : length > 6 ? 'compact' : 'regular';
  return (
    <Pressable
      role="button"
      aria-label={t('auth.verificationCode')}
      accessibilityValue={{ text: progress }}
      aria-valuetext={progress}
      onPress={() => input.current?.focus()}
      style={styles.field}
    >
      <LeftToRight style={[styles.row, variant === 'invite' && styles.inviteRow]}>
        {Array.from({ length }, (_, index) => (
          <Cell key={index} digit={digits[index]} active={index === active} shape={shape} />
        ))}
      </LeftToRight>
      <TextInput
        ref={input}
        aria-label={t('auth.verificationCode')}
        value={digits}
        onChangeText={change}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        keyboardType="number-pad"
        textContentType="oneTimeCode"
        autoComplete="one-time-code"
        importantForAutofill="yes"
        // A whole code that still stands here was refused: typing replaces it.
        selectTextOnFocus={digits.length === length}
        {...sentByEnter(digits.length === length, onSubmit)}
        caretHidden
        selectionColor="transparent"
        style={styles.input}
      />
    </Pressable>
  );
});

interface CellProps {
  digit: string | undefined;
  active: boolean;
  shape: 'regular' | 'compact' | 'invite';
}

function Cell({ digit, active, shape }: CellProps) {
  const { theme, isDark } = useTheme();
  // Two hex digits are appended as opacity: 22 is 34 of 255, about 13%, and 14 is 20 of 255, about
  // 8%. This needs `theme.primary` to be written as # with six digits.
  const tint = theme.primary + (isDark ? '22' : '14');
  // Filled cells keep the coloured border after the typing position has moved on; only the active
  // one also gets the thick border and the tint.
  const cell: ViewStyle = {
    borderColor: digit || active ? theme.primary : theme.border,
    borderWidth: active ? 2 : 2 * StyleSheet.hairlineWidth,
    backgroundColor: active ? tint : theme.pillBgSubtle,
  };
  const fontSize = { regular: 20, compact: 17, invite: 24 }[shape];
  return (
    <View style={[styles.cell, styles[shape], cell]}>
      {digit ? <Text style={[styles.digit, { fontSize, color: theme.textPrimary }]}>{digit}</Text> : null}
    </View>
  );
}

/**
 * The input covers the whole field at zero opacity, so it is there to be focused and filled
 * although only the cells are seen. It is positioned absolutely and therefore takes no room in the
 * layout.
 */
const styles = StyleSheet.create({
  field: { width: '100%' },
  row: { flexDirection: 'row', justifyContent: 'center', gap: 8 },
  inviteRow: { gap: 10, marginTop: spacing.sm },
  cell: { alignItems: 'center', justifyContent: 'center' },
  // Cells give way on a narrow phone, where six of them with their gaps don't fit.
  regular: { width: 44, height: 52, borderRadius: radius.md, flexShrink: 1 },
  compact: { width: 38, height: 48, borderRadius: radius.md, flexShrink: 1 },
  invite: { flexGrow: 1, flexShrink: 1, flexBasis: 42, maxWidth: 60, height: 60, borderRadius: radius.lg },
  digit: {
    textAlign: 'center',
    fontWeight: '700',
    fontFamily: Fonts.bodySemibold,
    fontVariant: ['tabular-nums'],
  },
  input: {
    ...StyleSheet.absoluteFill,
    opacity: 0,
    color: 'transparent',
    backgroundColor: 'transparent',
  },
});
