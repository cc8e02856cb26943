import { useWindowMetrics } from '@/platform/appearance';
import { defaultFontScaleCap } from '@/platform/text/scaling';
import { FONT_SCALE } from './tokens';

/** From this font size on, rows and screens stack what they otherwise put side by side. */
export const LARGE_TEXT_FONT_SCALE = 1.6;

/** Called once, before anything is drawn. */
export function installTextScalingLimits(): void {
  defaultFontScaleCap.set(FONT_SCALE.max);
}

/**
 * The width that words of `width` points take with the user's font size. A row that is to wrap takes it as `minWidth`:
 * Android counts the `flexBasis` of a row's only flexible child as 0.
 */
export function useTextWidth(width: number, cap = FONT_SCALE.max): number {
  return width * Math.min(useWindowMetrics().fontScale, cap);
}

export function useLargeText(): boolean {
  return useWindowMetrics().fontScale >= LARGE_TEXT_FONT_SCALE;
}
