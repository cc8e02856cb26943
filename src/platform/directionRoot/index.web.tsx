import type { ReactNode } from 'react';
import { View, type ViewProps } from 'react-native';
import { layoutDirection } from '../layoutDirection';

const NO_BOX = { display: 'contents' } as const;

/** In the browser "start" and "end" mean left and right until an element around them names a direction. */
export function DirectionRoot({ children }: { children: ReactNode }) {
  const direction = { dir: layoutDirection.isRTL() ? 'rtl' : 'ltr' } as ViewProps;
  return (
    <View {...direction} style={NO_BOX}>
      {children}
    </View>
  );
}
