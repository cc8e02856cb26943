import { useState, type ReactNode } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { isWithinLast } from '@/tools/dates';
import { useRedesignTokens } from './redesign';

const DOUBLE_TAP_MS = 300;

/** A page's background, inside the edges that the system leaves free. The bottom edge is its content's concern. */
export function PageFrame({ children }: { children: ReactNode }) {
  const { paper } = useRedesignTokens();
  const { top, left, right } = useSafeAreaInsets();
  const [openedAt] = useState(Date.now);
  return (
    <View
      // The second of two quick taps falls on the page that the first one opened: "Continue" lies where "Pay" will be.
      onStartShouldSetResponderCapture={() => isWithinLast(DOUBLE_TAP_MS, openedAt)}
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
