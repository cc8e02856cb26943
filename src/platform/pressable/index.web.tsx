/*
 * Wraps the system's pressable for browsers: an effect focuses a preferred control on a TV, while
 * the props spread last turn the other options into DOM behaviour.
 */
import { useEffect, useRef } from 'react';
import { Pressable as SystemPressable, type View } from 'react-native';
import { deviceInfo } from '../deviceInfo';
import type { PressableProps } from './types';

/** The page's own style shows the focus. */
export function Pressable({
  preferredFocus = false,
  unavailable,
  leavesFocus,
  onPress,
  ...props
}: PressableProps) {
  const control = useRef<View>(null);
  const takesFocus = deviceInfo.isTV && preferredFocus;
  useEffect(() => {
    if (!takesFocus) return;
    // A window that opens takes the focus first.
    const frame = requestAnimationFrame(() => control.current?.focus());
    // Otherwise a control that stops being preferred before the next frame would still take the
    // focus.
    return () => cancelAnimationFrame(frame);
  }, [takesFocus]);
  return (
    <SystemPressable
      ref={control}
      {...props}
      {...(unavailable && { 'aria-disabled': true })}
      {...(leavesFocus && { onMouseDown: preventDefault })}
      onPress={unavailable ? ignore : onPress}
    />
  );
}

const ignore = () => undefined;
/**
 * Browsers move the focus on mousedown; cancelling that leaves the click intact.
 */
const preventDefault = (event: Event) => event.preventDefault();
