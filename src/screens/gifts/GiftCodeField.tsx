/*
 * A controlled input for a gift code: the text belongs to the parent, the caret is held here. An
 * edit goes up raw through onChange and comes back as value, perhaps with its dashes moved, while
 * change works out where the caret belongs in that text. The caret is imposed only until the input
 * reports a selection, and is then given up.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { LeftToRight } from '@/platform/layoutDirection';
import { Pressable } from '@/platform/pressable';
import { TextInput } from '@/platform/text';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRText } from '@/ui/CRText';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { Fonts, radius, sizes } from '@/ui/tokens';
import { caretAfterEdit, EMPTY_GIFT_CODE } from './giftCode';

/** Enough for a message with a whole link. */
const MAX_INPUT = 512;

interface GiftCodeFieldProps {
  value: string;
  /**
   * Null means there is nothing to report, and the hint takes its place.
   */
  message: string | null;
  /** The backend knows the code. */
  isValid: boolean;
  /**
   * Gets the text as the input has it, which may be a pasted message and not a formatted code.
   */
  onChange: (text: string) => void;
  onClear: () => void;
  onSubmit: () => void;
}

export function GiftCodeField({ value, message, isValid, onChange, onClear, onSubmit }: GiftCodeFieldProps) {
  const { t } = useTranslation();
  const { accent, card, danger, good, ink, inkDim, lineStrong } = useRedesignTokens();
  // Moved dashes would send the caret to the end, and the next letter with it.
  const [caret, setCaret] = useState<number>();
  // value is still the text from before the edit here; caretAfterEdit needs it together with what
  // was typed.
  const change = (typed: string) => {
    setCaret(caretAfterEdit(value, typed));
    onChange(typed);
  };
  // A message outranks validity: with both present, the frame takes the danger colour.
  const borderColor = message ? danger : isValid ? good : lineStrong;
  // Equal start and end place a caret without selecting anything. An undefined selection leaves
  // the caret to the user; a number held any longer would pin it to that spot.
  return (
    <View style={styles.group}>
      <CREyebrow>{t('gifts.giftCode')}</CREyebrow>
      <LeftToRight style={[styles.frame, { backgroundColor: card, borderColor }]}>
        <TextInput
          value={value}
          onChangeText={change}
          selection={caret === undefined ? undefined : { start: caret, end: caret }}
          onSelectionChange={() => setCaret(undefined)}
          onSubmitEditing={onSubmit}
          aria-label={t('gifts.codeInputA11y')}
          placeholder="CRVT-XXXX-XXXX-XXXX-XXXX"
          placeholderTextColor={inkDim}
          selectionColor={accent}
          cursorColor={accent}
          autoCapitalize="characters"
          autoCorrect={false}
          spellCheck={false}
          autoComplete="off"
          returnKeyType="done"
          maxLength={MAX_INPUT}
          maxFontSizeMultiplier={1.2}
          style={[styles.input, { color: ink }]}
        />
        {value === EMPTY_GIFT_CODE ? null : (
          <Pressable role="button" aria-label={t('common.clear')} onPress={onClear} style={styles.clear}>
            <SvgIcon name="x" size={18} color={inkDim} />
          </Pressable>
        )}
      </LeftToRight>
      <LiveRegion>
        <CRText tone={message ? 'danger' : 'tertiary'} style={styles.note}>
          {message ?? t('gifts.codeInputHint')}
        </CRText>
      </LiveRegion>
    </View>
  );
}

/**
 * minHeight rather than a fixed height lets the frame grow with enlarged text, which the input
 * caps at 1.2 times. minWidth of 0 lets the input shrink to leave room for the clear button.
 */
const styles = StyleSheet.create({
  group: { gap: 8 },
  frame: {
    minHeight: sizes.buttonHeight,
    flexDirection: 'row',
    alignItems: 'center',
    borderRadius: radius.md,
    borderWidth: 1.5,
  },
  input: {
    flex: 1,
    minWidth: 0,
    paddingStart: 14,
    paddingVertical: 14,
    fontSize: 15,
    lineHeight: 22,
    fontFamily: Fonts.monoBold,
    includeFontPadding: false,
    textAlign: 'left',
  },
  clear: { width: 40, height: 44, alignItems: 'center', justifyContent: 'center' },
  note: { fontSize: 13, lineHeight: 18 },
});
