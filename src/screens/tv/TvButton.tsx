import { useState } from 'react';
import { StyleSheet, type StyleProp, type ViewStyle } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { SvgIcon } from '@/ui/SvgIcon';
import { Fonts, useTheme } from '@/ui/tokens';

interface TvButtonProps {
  title: string;
  /** For a screen reader, where the title is a sign. */
  label?: string;
  onPress: () => void;
  /** Has the focus as soon as it appears: one of each panel. */
  preferred?: boolean;
  /** Ignores presses, but can be reached, so that the focus is never lost. */
  unavailable?: boolean;
  primary?: boolean;
  /** The present one of several choices. */
  selected?: boolean;
  style?: StyleProp<ViewStyle>;
}

/** The only kind of control that the TV's screens have. */
export function TvButton(props: TvButtonProps) {
  const { title, label = title, onPress, preferred, unavailable = false, primary = false, selected } = props;
  const { theme } = useTheme();
  const [isFocused, setFocused] = useState(false);
  const fill = primary ? theme.primary : theme.surfaceHi;
  const focusedFill = primary ? theme.primaryLight : theme.textPrimary;
  const color = primary || isFocused ? theme.textInverse : theme.textPrimary;
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-selected={selected}
      preferredFocus={preferred}
      unavailable={unavailable}
      onPress={onPress}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
      style={[
        styles.button,
        {
          backgroundColor: isFocused ? focusedFill : fill,
          // Always there, so that the focus moves nothing.
          borderColor: isFocused ? theme.textPrimary : 'transparent',
          opacity: unavailable ? 0.65 : 1,
        },
        props.style,
      ]}
    >
      {selected ? <SvgIcon name="check" size={22} color={color} /> : null}
      <Text style={[styles.title, { color }]}>{title}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: {
    minHeight: 52,
    paddingHorizontal: 20,
    paddingVertical: 8,
    borderWidth: 3,
    borderRadius: 14,
    flexDirection: 'row',
    gap: 8,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: {
    flexShrink: 1,
    fontSize: 18,
    lineHeight: 24,
    fontWeight: '600',
    textAlign: 'center',
    fontFamily: Fonts.bodySemibold,
  },
});
