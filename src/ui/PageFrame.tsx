import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { useRedesignTokens } from './redesign';

/** A page's background, inside the edges that the system leaves free. The bottom edge is its content's concern. */
export function PageFrame({ children }: { children: ReactNode }) {
  const { paper } = useRedesignTokens();
  const { top, left, right } = useSafeAreaInsets();
  return (
    <View
      style={{
        flex: 1,
        backgroundColor: paper,
        paddingTop: top,
        paddingLeft: left,
        paddingRight: right,
      }}
    >
      {children}
    </View>
  );
}
