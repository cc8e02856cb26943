import { useEffect, useState } from 'react';
import { Keyboard, KeyboardAvoidingView } from 'react-native';
import type { KeyboardRoomProps } from './types';

/** For lists and pages with a text field: dragging them puts the keyboard away. */
export const DISMISS_ON_DRAG = 'on-drag' as const;

/** The keyboard is out: the user is writing something. */
export const isTyping = () => Keyboard.isVisible();

export function useKeyboardShown(): boolean {
  const [isShown, setShown] = useState(isTyping);
  useEffect(() => {
    const changes = [
      Keyboard.addListener('keyboardDidShow', () => setShown(true)),
      Keyboard.addListener('keyboardDidHide', () => setShown(false)),
    ];
    return () => changes.forEach((change) => change.remove());
  }, []);
  return isShown;
}

/**
 * Keeps what is inside above the keyboard, which covers the window's lower part. It does so by padding: with "height"
 * the library reckons each height from the last, and never settles when the keyboard grows twice in quick succession.
 */
export function KeyboardRoom(props: KeyboardRoomProps) {
  return <KeyboardAvoidingView behavior="padding" {...props} />;
}
