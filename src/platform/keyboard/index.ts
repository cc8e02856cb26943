import { Keyboard } from 'react-native';

/** For lists and pages with a text field: dragging them puts the keyboard away. */
export const DISMISS_ON_DRAG = 'on-drag' as const;

/** The keyboard is out: the user is writing something. */
export const isTyping = () => Keyboard.isVisible();
