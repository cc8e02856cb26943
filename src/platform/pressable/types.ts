import type { ComponentProps } from 'react';
import type { Pressable } from 'react-native';

export type PressableProps = ComponentProps<typeof Pressable> & {
  /** On a TV it has the focus as soon as it appears. */
  preferredFocus?: boolean;
  /** Ignores presses, as with `disabled`, yet a remote control can reach it and it keeps the focus. */
  unavailable?: boolean;
  /** A press leaves the focus in the field where it is, as every press on a phone does. */
  leavesFocus?: boolean;
};
