/*
 * Renders a text input with an optional caption above it and styles it from the theme. The text
 * belongs to the caller, who passes `value` and gets changes through `onChangeText`; the field
 * itself only remembers whether it has the focus, to colour its border.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { capitals } from '@/i18n/capitals';
import { Text, TextInput, type TextInputProps } from '@/platform/text';
import { captionStyle } from './captionStyle';
import { useRedesignTokens } from './redesign';
import { FONT_SCALE, Fonts, radius, sizes } from './tokens';

/**
 * Only these input props can be handed through. `onFocus` and `onBlur` are not among them, because
 * the field sets both itself after spreading the rest and would override the caller's handlers.
 */
interface CRTextFieldProps extends Pick<
  TextInputProps,
  | 'placeholder'
  | 'keyboardType'
  | 'autoFocus'
  | 'editable'
  | 'secureTextEntry'
  | 'onSubmitEditing'
  | 'autoCapitalize'
  | 'textContentType'
  | 'autoComplete'
  | 'aria-label'
> {
  value: string;
  onChangeText?: (text: string) => void;
  label?: string;
}

/** A labelled single-line input. */
export function CRTextField({ label, editable = true, autoCapitalize = 'none', ...input }: CRTextFieldProps) {
  const { ink, inkDim, card, accent, lineStrong } = useRedesignTokens();
  const [focused, setFocused] = useState(false);
  // An email keyboard also turns on the matching autofill hints, unless the caller gives
  // `textContentType` or `autoComplete` of its own.
  const isEmail = input.keyboardType === 'email-address';
  // The spoken name is the caller's `aria-label`, else the label, else the placeholder. `||` makes
  // an empty label fall through to the placeholder, just as an empty label draws no caption.
  return (
    <View>
      {label ? (
        <Text
          maxFontSizeMultiplier={FONT_SCALE.control}
          style={[styles.label, captionStyle(label, 0.8), { color: inkDim }]}
        >
          {capitals(label)}
        </Text>
      ) : null}
      <TextInput
        {...input}
        aria-label={input['aria-label'] ?? (label || input.placeholder)}
        editable={editable}
        autoCapitalize={autoCapitalize}
        textContentType={input.textContentType ?? (isEmail ? 'emailAddress' : undefined)}
        autoComplete={input.autoComplete ?? (isEmail ? 'email' : undefined)}
        autoCorrect={false}
        returnKeyType="done"
        placeholderTextColor={inkDim}
        selectionColor={accent}
        cursorColor={accent}
        maxFontSizeMultiplier={FONT_SCALE.control}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        style={[
          styles.field,
          { color: ink, backgroundColor: card, borderColor: focused ? accent : lineStrong },
          !editable && styles.readOnly,
        ]}
      />
    </View>
  );
}

/**
 * `minHeight` in place of a fixed height lets the field grow when the system enlarges the text.
 */
const styles = StyleSheet.create({
  label: {
    marginBottom: 7,
    fontSize: 11,
    lineHeight: 14,
    fontWeight: '700',
    fontFamily: Fonts.bodySemibold,
  },
  field: {
    minHeight: sizes.buttonHeight,
    paddingVertical: 14,
    paddingHorizontal: 16,
    borderRadius: radius.md,
    borderWidth: 1.5,
    fontSize: 16,
    lineHeight: 22,
    fontFamily: Fonts.bodyMedium,
    includeFontPadding: false,
  },
  readOnly: { opacity: 0.55 },
});
