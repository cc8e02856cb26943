import type { ReactNode } from 'react';
import { I18nManager, View, type ViewProps } from 'react-native';
import type { LayoutDirection } from './types';

export const layoutDirection: LayoutDirection = {
  isRTL: () => I18nManager.isRTL,
  allowRTL: (on) => I18nManager.allowRTL(on),
  forceRTL: (on) => I18nManager.forceRTL(on),
  localeIdentifier: () => I18nManager.getConstants().localeIdentifier ?? '',
};

/** The system lays everything out in its own direction. */
export function DirectionRoot({ children }: { children: ReactNode }) {
  return children;
}

/** What runs to the right in every language, such as the digits of a code. */
export function LeftToRight({ style, ...props }: ViewProps) {
  return <View {...props} style={[{ direction: 'ltr' }, style]} />;
}
