/*
 * Types the props of both `KeyboardRoom` versions; an absent `enabled` counts as true.
 */
import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export interface KeyboardRoomProps {
  children: ReactNode;
  enabled?: boolean;
  style?: StyleProp<ViewStyle>;
}
