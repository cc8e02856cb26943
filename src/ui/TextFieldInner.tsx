/*
 * Draws a text input with an optional label above it and one note below, either the error or the
 * hint. Text and validation belong to the owner; only the focus is tracked here, for the colour of
 * the border. Props that aren't used here pass straight on to the platform's input, so the usual
 * input settings work unchanged.
 */
import { memo, useState } from 'react';
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { Text, TextInput, type TextInputProps } from '@/platform/text';
import { LiveRegion } from './LiveRegion';
import { useTheme } from './theme';
import { Fonts, radius, sizes, spacing, typography } from './tokens';

interface TextFieldProps extends TextInputProps {
  label?: string;
  error?: string;
  hint?: string;
  containerStyle?: StyleProp<ViewStyle>;
  variant?: 'filled' | 'underline';
}

/** A labelled input with room for an error or a hint below it; where neither can come, take `CRTextField`. */
export const TextFieldInner = memo(function TextFieldInner(props: TextFieldProps) {
  // What this component must handle itself is taken out first; `input` holds the rest. It is
  // spread after the label and placeholder colour, so a caller can replace those, but before
  // `editable`, the focus handlers and `style`, which therefore can't be overwritten by it.
  const {
    label,
    error,
    hint,
    containerStyle,
    style,
    editable = true,
    variant = 'filled',
    onFocus,
    onBlur,
    ...input
  } = props;
  const { theme } = useTheme();
  const [focused, setFocused] = useState(false);
  // An error outranks the focus: a faulty field keeps the error colour while it is being
  // corrected.
  const borderColor = error ? theme.error : focused ? theme.primary : theme.border;
  // An error takes the hint's place, so the two are never shown together. An empty error counts as
  // none and lets the hint through.
  const note = error || hint;
  return (
    <View style={containerStyle}>
      {label ? <Text style={[styles.label, { color: theme.textSecondary }]}>{label}</Text> : null}
      <TextInput
        aria-label={label || input.placeholder}
        placeholderTextColor={theme.textTertiary}
        {...input}
        editable={editable}
        onFocus={(event) => {
          // The own state is set first, then the caller's handler runs; passing that handler
          // straight to the input would lose the focus colour.
          setFocused(true);
          onFocus?.(event);
        }}
        onBlur={(event) => {
          setFocused(false);
          onBlur?.(event);
        }}
        style={[
          styles.input,
          { color: theme.textPrimary, borderColor },
          variant === 'underline'
            ? styles.underline
            : [styles.filled, { backgroundColor: theme.backgroundSecondary }],
          !editable && styles.readOnly,
          style,
        ]}
      />
      {note ? (
        <LiveRegion>
          <Text style={[styles.note, { color: error ? theme.error : theme.textTertiary }]}>{note}</Text>
        </LiveRegion>
      ) : null}
    </View>
  );
});

/**
 * The underline variant has no border except the one below, so the error and focus colours show
 * only there. The caller's `style` is applied after all of these.
 */
const styles = StyleSheet.create({
  label: { ...typography.captionMedium, marginBottom: spacing.sm },
  input: { fontSize: 16, fontWeight: '400', lineHeight: 24, fontFamily: Fonts.body },
  filled: {
    minHeight: sizes.buttonHeight,
    paddingHorizontal: spacing.lg,
    borderRadius: radius.md,
    borderWidth: 1.5,
  },
  underline: {
    minHeight: 48,
    paddingHorizontal: 0,
    paddingVertical: spacing.sm,
    borderWidth: 0,
    borderBottomWidth: 2,
    backgroundColor: 'transparent',
  },
  readOnly: { opacity: 0.55 },
  note: { ...typography.small, marginTop: spacing.xs },
});
