import { useWindowMetrics } from '@/platform/appearance';
import { layout } from '@/ui/tokens';

interface HomeConnectionLayout {
  /** The connection stands beside the cards instead of above them. */
  twoPanes: boolean;
  horizontalPadding: number;
  toggleWidth: number;
  contentMaxWidth: number;
  bottomPadding: number;
}

export function useHomeConnectionLayout(): HomeConnectionLayout {
  const { width, height } = useWindowMetrics();
  return homeConnectionLayout(width, height);
}

export function homeConnectionLayout(width: number, height: number): HomeConnectionLayout {
  const isWide = width >= 700;
  const twoPanes = isWide && width > height;
  const horizontalPadding = isWide ? 32 : 22;
  return {
    twoPanes,
    horizontalPadding,
    toggleWidth: twoPanes
      ? Math.min(280, Math.max(220, 0.42 * height))
      : Math.min(300, Math.max(248, width - 2 * horizontalPadding - 44)),
    contentMaxWidth: twoPanes ? 1040 : layout.maxContentWidth,
    // The tab bar floats above the page.
    bottomPadding: 96,
  };
}
