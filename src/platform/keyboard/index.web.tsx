import { View } from 'react-native';
import { useStore } from '@/tools/store';
import { world } from '../simulated/world';
import type { KeyboardRoomProps } from './types';

/** A browser can't tell a drag from its own scrolling to a field, which would lose the focus at once. */
export const DISMISS_ON_DRAG = 'none' as const;

/** A browser's keyboard is always there, so the focus tells. */
export const isTyping = () => document.activeElement?.matches('input, textarea') === true;

export const useKeyboardShown = () => useStore(world.keyboardHeight) > 0;

/** Leaves the room that a phone's keyboard would take. */
export function KeyboardRoom({ enabled = true, style, ...props }: KeyboardRoomProps) {
  const height = useStore(world.keyboardHeight);
  return <View style={[style, enabled && height > 0 && { paddingBottom: height }]} {...props} />;
}
