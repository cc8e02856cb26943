/*
 * Holds the fixed numbers that styles are built from: type sizes, gaps, corner radii, durations
 * and control heights, which CommonStyles gathers into one object. These are the same in both
 * themes. Shadows differ, so createShadows builds them from the isDark flag and takes the glow's
 * colour from BrandColors. Typography reads Fonts while the module loads, so Fonts has to be
 * declared above it.
 */
import type { TextStyle, ViewStyle } from 'react-native';
import { BrandColors } from './palette';

/** Weights are set separately in each text style. */
export const Fonts = {
  display: 'sans-serif',
  displayBold: 'sans-serif',
  displaySemibold: 'sans-serif',
  /** The platform's own text face. */
  body: undefined as string | undefined,
  bodyMedium: 'sans-serif-medium',
  bodySemibold: 'sans-serif-medium',
  mono: 'JetBrainsMono-Regular',
  monoBold: 'JetBrainsMono-Bold',
};

/**
 * `satisfies` checks each entry against TextStyle but keeps the exact keys, so a misspelt style
 * name fails to compile. It also keeps '700' a literal: in a plain object it would widen to
 * string, which TextStyle refuses.
 */
export const Typography = {
  display: {
    fontSize: 38,
    fontWeight: '700',
    lineHeight: 40,
    letterSpacing: 0,
    fontFamily: Fonts.displayBold,
  },
  h1: { fontSize: 32, fontWeight: '700', letterSpacing: 0, fontFamily: Fonts.displayBold },
  h2: { fontSize: 28, fontWeight: '700', letterSpacing: 0, fontFamily: Fonts.displayBold },
  h3: { fontSize: 24, fontWeight: '600', letterSpacing: 0, fontFamily: Fonts.displaySemibold },
  h4: { fontSize: 20, fontWeight: '600', fontFamily: Fonts.displaySemibold },
  h5: { fontSize: 18, fontWeight: '600', fontFamily: Fonts.displaySemibold },
  body: { fontSize: 16, fontWeight: '400', lineHeight: 24, fontFamily: Fonts.body },
  bodyMedium: { fontSize: 16, fontWeight: '500', lineHeight: 24, fontFamily: Fonts.bodyMedium },
  bodyBold: { fontSize: 16, fontWeight: '600', lineHeight: 24, fontFamily: Fonts.bodySemibold },
  caption: { fontSize: 14, fontWeight: '400', lineHeight: 20, fontFamily: Fonts.body },
  captionMedium: { fontSize: 14, fontWeight: '500', lineHeight: 20, fontFamily: Fonts.bodyMedium },
  small: { fontSize: 12, fontWeight: '400', lineHeight: 16, fontFamily: Fonts.body },
  tiny: { fontSize: 10, fontWeight: '500', lineHeight: 14, letterSpacing: 0.5, fontFamily: Fonts.bodyMedium },
  mono: { fontSize: 14, fontWeight: '500', fontFamily: Fonts.mono },
  monoBold: { fontSize: 14, fontWeight: '600', fontFamily: Fonts.monoBold },
} satisfies Record<string, TextStyle>;

export const Spacing = { xs: 4, sm: 8, md: 12, lg: 16, xl: 20, xxl: 24, xxxl: 32, huge: 48, giant: 64 };

/**
 * `full` is larger than half the side of any ordinary view, so the corners meet and the shape
 * becomes a pill or a circle.
 */
export const BorderRadius = {
  xs: 6,
  sm: 10,
  md: 16,
  lg: 22,
  xl: 22,
  xxl: 28,
  xxxl: 32,
  heroHome: 34,
  full: 9999,
};

/** Milliseconds. */
export const Animations = { fastest: 150, fast: 200, normal: 300, slow: 400, slower: 500, slowest: 600 };

/**
 * The groups are the same objects as the separate exports, not copies.
 */
export const CommonStyles = {
  typography: Typography,
  spacing: Spacing,
  borderRadius: BorderRadius,
  animations: Animations,
  componentSizes: {
    buttonHeight: 56,
    buttonHeightMedium: 48,
    buttonHeightSmall: 40,
    inputHeight: 48,
    iconSize: 24,
    iconSizeMedium: 20,
    iconSizeLarge: 32,
    iconSizeHuge: 48,
    avatarSize: 64,
  },
};

export function createShadows(isDark: boolean) {
  // Android draws from elevation, iOS from offset, opacity and radius, so both are given. For
  // example, medium in the light theme has offset 4, opacity 0.15, radius 8 and elevation 5.
  const shadow = (height: number, dark: number, light: number, radius: number, elevation: number) => ({
    shadowColor: '#000000',
    shadowOffset: { width: 0, height },
    shadowOpacity: isDark ? dark : light,
    shadowRadius: radius,
    elevation,
  });
  // In glow the spread comes before shadowColor, so the accent replaces the black; the other way
  // round black would win. Its offset of 0 lets the light spread evenly on all sides.
  return {
    subtle: shadow(1, 0.3, 0.05, 2, 1),
    small: shadow(2, 0.4, 0.1, 4, 3),
    medium: shadow(4, 0.5, 0.15, 8, 5),
    large: shadow(8, 0.6, 0.2, 16, 8),
    xlarge: shadow(12, 0.7, 0.25, 24, 12),
    glow: {
      ...shadow(0, 0.25, 0.18, 18, 6),
      shadowColor: isDark ? BrandColors.accentDark : BrandColors.accentLight,
    },
  } satisfies Record<string, ViewStyle>;
}
