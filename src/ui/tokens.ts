import { StyleSheet, type ViewStyle } from 'react-native';
import { BrandColors, CommonStyles, Fonts, type Theme } from './theme';

export { BrandColors, createShadows, DarkTheme, Fonts, LightTheme, useTheme } from './theme';

export const spacing = CommonStyles.spacing;
export const typography = CommonStyles.typography;
export const radius = CommonStyles.borderRadius;
export const duration = CommonStyles.animations;
export const sizes = CommonStyles.componentSizes;

/** A spacing of n steps. */
export const sp = (n: number) => n * 4;

export const elevation = {
  xs: (isDark: boolean) => raised(1, isDark ? 0.25 : 0.04, 2, 1),
  sm: (isDark: boolean) => raised(2, isDark ? 0.35 : 0.08, 6, 3),
  md: (isDark: boolean) => raised(4, isDark ? 0.45 : 0.12, 12, 6),
  lg: (isDark: boolean) => raised(8, isDark ? 0.55 : 0.18, 20, 10),
  glow: (color: string) => raised(4, 0.5, 16, 8, color),
};

export const layout = {
  screenPaddingH: 22,
  tabBarPadding: 102,
  dividerWidth: StyleSheet.hairlineWidth,
  maxContentWidth: 520,
  /** The width of the content in a window of width `w`. */
  contentColumnWidth: (w: number) => Math.min(520, Math.max(0, w - 44)),
};

export const platform = { isIOS: false, isAndroid: true, headerPaddingTop: 16 };

export const hitSlop = { small: around(8), medium: around(12), large: around(16) };

/** Where a list's divider begins: below the text, after an icon `x` wide. */
export const dividerIndent = (x = 40) => layout.screenPaddingH + x + spacing.md;

export const switchTrack = (theme: Theme) => ({ off: theme.border, on: theme.primary });

/** The highest multipliers that the user's font size may apply to a kind of text. */
export const FONT_SCALE = { max: 2, row: 1.6, control: 1.5, display: 1.4, dense: 1.3 };

export const DS = {
  spacing,
  sp,
  typography,
  radius,
  duration,
  sizes,
  elevation,
  layout,
  platform,
  hitSlop,
  dividerIndent,
  switchTrack,
  BrandColors,
  Fonts,
};

function around(distance: number) {
  return { top: distance, right: distance, bottom: distance, left: distance };
}

function raised(height: number, opacity: number, blur: number, platformElevation: number, color = '#000') {
  return {
    backgroundColor: '#00000000',
    shadowColor: color,
    shadowOffset: { width: 0, height },
    shadowOpacity: opacity,
    shadowRadius: blur,
    elevation: platformElevation,
  } satisfies ViewStyle;
}
