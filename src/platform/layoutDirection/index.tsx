import type { ReactNode } from 'react';
import { I18nManager, View, type ViewProps } from 'react-native';
import type { LayoutDirection } from './types';

export const layoutDirection: LayoutDirection = {
  isRTL: () => I18nManager.isRTL,
  allowRTL: (on) => I18nManager.allowRTL(on),
  forceRTL: (on) => I18nManager.forceRTL(on),
  localeIdentifier: () => I18nManager.getConstants().localeIdentifier ?? '',
};

/**
 * The system turns to a newly forced direction with its next layout. What was drawn for the old one keeps that until
 * the application is started again.
 */
export function DirectionRoot({ children }: { children: ReactNode }) {
  return <View style={IN_FORCE}>{children}</View>;
}

const IN_FORCE = { flex: 1, direction: I18nManager.isRTL ? 'rtl' : 'ltr' } as const;

/** What runs to the right in every language, such as the digits of a code. */
export function LeftToRight({ style, ...props }: ViewProps) {
  return <View {...props} style={[{ direction: 'ltr' }, style]} />;
}
