import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export interface KeyboardRoomProps {
  children: ReactNode;
  /** How the room is made: below the content, or by a lower frame. */
  behavior?: 'padding' | 'height';
  enabled?: boolean;
  style?: StyleProp<ViewStyle>;
}
