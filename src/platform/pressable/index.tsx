import { useState } from 'react';
import { Pressable as SystemPressable, type ViewStyle } from 'react-native';
import { deviceInfo } from '../deviceInfo';
import type { PressableProps } from './types';

/** Shows that it has the focus, which only a remote control or a keyboard gives it. */
export function Pressable({ style, preferredFocus = false, onFocus, onBlur, ...props }: PressableProps) {
  const [isFocused, setFocused] = useState(false);
  return (
    <SystemPressable
      {...props}
      hasTVPreferredFocus={deviceInfo.isTV && preferredFocus}
      onFocus={(event) => {
        setFocused(true);
        onFocus?.(event);
      }}
      onBlur={(event) => {
        setFocused(false);
        onBlur?.(event);
      }}
      style={(state) => [typeof style === 'function' ? style(state) : style, isFocused && RING]}
    />
  );
}

/** As the page of the browser version draws it. */
const RING: ViewStyle = { outlineColor: '#8b78f2', outlineWidth: 2, outlineOffset: 2, outlineStyle: 'solid' };
