import { useState } from 'react';
import { AccessibilityInfo, Pressable as SystemPressable, type ViewStyle } from 'react-native';
import { createStore, useStore } from '@/tools/store';
import { deviceInfo } from '../deviceInfo';
import type { PressableProps } from './types';

/** Shows that it has the focus, which only a remote control or a keyboard gives it. */
export function Pressable(props: PressableProps) {
  const {
    style,
    preferredFocus = false,
    unavailable,
    leavesFocus: _,
    onPress,
    onFocus,
    onBlur,
    ...others
  } = props;
  const [isFocused, setFocused] = useState(false);
  const mayBeCalledDisabled = useStore(mayCallDisabled);
  return (
    <SystemPressable
      {...others}
      // The system keeps what it was told last, so "available" has to be said too.
      {...(unavailable !== undefined && { 'aria-disabled': unavailable && mayBeCalledDisabled })}
      // Fades the control as one picture, or its ground would show through its words. Not with the focus: the ring
      // around the control would be cut off.
      needsOffscreenAlphaCompositing={!isFocused}
      onPress={unavailable ? ignore : onPress}
      hasTVPreferredFocus={deviceInfo.isTV && preferredFocus}
      onFocus={(event) => {
        // A text field inside the control reports its focus here too.
        if (event.target === event.currentTarget) setFocused(true);
        onFocus?.(event);
      }}
      onBlur={(event) => {
        setFocused(false);
        onBlur?.(event);
      }}
      style={(state) => [isFocused && RING, typeof style === 'function' ? style(state) : style]}
    />
  );
}

const ignore = () => undefined;

/** The ring around the focused control, the same as in the browser. A control's own style counts more. */
const RING: ViewStyle = {
  outlineStyle: 'solid',
  // A TV is seen from across the room.
  ...(deviceInfo.isTV
    ? { outlineColor: '#f5f7fb', outlineWidth: 4, outlineOffset: 3 }
    : { outlineColor: '#8b78f2', outlineWidth: 2, outlineOffset: 2 }),
};

/**
 * The system takes the focus from what is called disabled, and a remote control can't reach it any more. Only a
 * screen reader gets there all the same, and needs the word.
 */
const mayCallDisabled = createStore(!deviceInfo.isTV);
if (deviceInfo.isTV) {
  AccessibilityInfo.addEventListener('screenReaderChanged', mayCallDisabled.set);
  AccessibilityInfo.isScreenReaderEnabled().then(mayCallDisabled.set, () => undefined);
}
