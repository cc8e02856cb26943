import { createElement, use, type ReactNode } from 'react';
import { SafeAreaInsetsContext, type EdgeInsets } from 'react-native-safe-area-context';

export { SafeAreaProvider } from 'react-native-safe-area-context';

const NONE: EdgeInsets = { top: 0, right: 0, bottom: 0, left: 0 };

/** The parts of the window that the system covers. */
export function useSafeAreaInsets(): EdgeInsets {
  return use(SafeAreaInsetsContext) ?? NONE;
}

interface SafeAreaBelowProps {
  /** The height that the application's own notes take at the top. */
  height: number;
  children: ReactNode;
}

export function SafeAreaBelow({ height, children }: SafeAreaBelowProps) {
  const insets = useSafeAreaInsets();
  return createElement(
    SafeAreaInsetsContext.Provider,
    { value: { ...insets, top: insets.top + height } },
    children,
  );
}
