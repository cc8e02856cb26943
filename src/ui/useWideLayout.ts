/*
 * Decides from the window's size whether a page counts as wide and how broad its content may grow.
 */
import type { ViewStyle } from 'react-native';
import { useWindowMetrics } from '@/platform/appearance';
import { layout } from './tokens';

interface WideLayout {
  isWide: boolean;
  maxContentWidth: number;
  /** Centres the content column; absent on narrow windows. */
  contentStyle?: ViewStyle;
}

export function useWideLayout(): WideLayout {
  const { width, height } = useWindowMetrics();
  // Needs landscape as well as width: 900 by 899 gives 760, 900 by 900 gives 520.
  const maxContentWidth = width >= 900 && width > height ? 760 : layout.maxContentWidth;
  if (width < 700) return { isWide: false, maxContentWidth };
  return {
    isWide: true,
    maxContentWidth,
    contentStyle: { width: '100%', maxWidth: maxContentWidth, alignSelf: 'center', paddingHorizontal: 32 },
  };
}
