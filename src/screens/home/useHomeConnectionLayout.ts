import { StyleSheet } from 'react-native';
import { useWindowMetrics } from '@/platform/appearance';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { layout } from '@/ui/tokens';

interface HomeConnectionLayout {
  /** The connection stands beside the cards instead of above them. */
  twoPanes: boolean;
  /** A phone on its side: the toggle takes nearly all the height there is. */
  isLow: boolean;
  /** How many of the service's messages stand above the toggle. The others stand beside or below it. */
  messagesAbove: number;
  horizontalPadding: number;
  toggleWidth: number;
  contentMaxWidth: number;
  bottomPadding: number;
}

export function useHomeConnectionLayout(): HomeConnectionLayout {
  const { width, height } = useWindowMetrics();
  return homeConnectionLayout(width, height);
}

/** On its side a phone has its camera and the system's buttons there. */
export function useHomeSides(): { paddingLeft: number; paddingRight: number } {
  const { left, right } = useSafeAreaInsets();
  const { horizontalPadding } = useHomeConnectionLayout();
  const side = (inset: number) => Math.max(horizontalPadding, inset + 12);
  return { paddingLeft: side(left), paddingRight: side(right) };
}

export function homeConnectionLayout(width: number, height: number): HomeConnectionLayout {
  const isWide = width >= 700;
  // A small phone on its side has no room for the toggle above the cards either.
  const isLow = height < 480 && width > height && width >= 560;
  const twoPanes = isLow || (isWide && width > height);
  const horizontalPadding = isWide ? 32 : 22;
  return {
    twoPanes,
    isLow,
    // On a small phone two of them would push the toggle behind the tab bar.
    messagesAbove: twoPanes ? 0 : height < 700 ? 1 : 2,
    horizontalPadding,
    toggleWidth: twoPanes
      ? Math.min(280, Math.max(220, 0.42 * height))
      : Math.min(300, Math.max(248, width - 2 * horizontalPadding - 44)),
    contentMaxWidth: twoPanes ? 1040 : layout.maxContentWidth,
    // The tab bar floats above the page.
    bottomPadding: isLow ? 72 : 96,
  };
}

/** The greeting and the toggle beside the cards; the same on the tab and on its picture. */
export const homePanes = StyleSheet.create({
  row: { flexGrow: 1, flexDirection: 'row', alignItems: 'center', gap: 24 },
  first: { flex: 1 },
  second: { flex: 1, maxWidth: 480 },
});
