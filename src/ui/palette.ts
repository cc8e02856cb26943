/** A gradient's colours in order. */
type TwoStops = readonly [string, string];
/**
 * The fixed length makes a missing or extra stop a compile error.
 */
type ThreeStops = readonly [string, string, string];

/** Every colour that a screen can draw. */
export interface Theme {
  id: 'light' | 'dark';
  /**
   * Written out beside `id`, so the two have to agree: 'dark' goes with true.
   */
  isDark: boolean;
  background: string;
  backgroundSecondary: string;
  backgroundTertiary: string;
  backgroundCard: string;
  backgroundCardSecondary: string;
  backgroundElevated: string;
  /**
   * The dark theme shows height by getting lighter: #1A1D26, then #20242E, then #282D38. In the
   * light theme all three are white, so there a difference in height needs a border or a shadow.
   */
  surface: string;
  surfaceElevated: string;
  surfaceHi: string;
  surfaceOverlay: string;
  /**
   * Denser than `overlay` in both themes: 0.52 against 0.42 in light, 0.78 against 0.70 in dark.
   */
  modalBackdrop: string;
  /**
   * The four text colours lose contrast from primary to quaternary in both themes.
   */
  textPrimary: string;
  textSecondary: string;
  textTertiary: string;
  textQuaternary: string;
  textInverse: string;
  /**
   * The same value as `accent` and `borderFocus` in each theme, but written out separately, so a
   * new brand colour has to be entered in all three.
   */
  primary: string;
  primaryLight: string;
  primaryDark: string;
  primarySubtle: string;
  accent: string;
  /**
   * Follows accentDeep in the light theme and accentLight in the dark one, so that it stands out
   * from the background in both.
   */
  accentInk: string;
  accent2: string;
  accentDeep: string;
  accentLight: string;
  telegram: string;
  telegramLabel: string;
  /**
   * The tint, border and shadow are the `telegram` colour with transparency: #229ED9 is 34, 158,
   * 217.
   */
  telegramTint: string;
  telegramBorder: string;
  telegramShadow: string;
  success: string;
  successLight: string;
  /**
   * Opaque in the light theme but see-through in the dark one, so what lies beneath can show.
   */
  successSubtle: string;
  error: string;
  errorLight: string;
  errorSubtle: string;
  warning: string;
  warningLight: string;
  warningSubtle: string;
  info: string;
  infoLight: string;
  infoSubtle: string;
  border: string;
  borderLight: string;
  /**
   * "Dark" here means heavier, not the theme: the opacity grows from borderLight through border
   * and borderDark to borderStrong, which is 0.06, 0.09, 0.13 and 0.16 in light. In the dark theme
   * all four are pale lines.
   */
  borderDark: string;
  borderStrong: string;
  borderFocus: string;
  pillBg: string;
  pillBgSubtle: string;
  iconChipBg: string;
  pressTint: string;
  meshGrid: string;
  shadowColor: string;
  /**
   * In both themes the three steps are shadowColor at growing opacity; in light, #1C2940 is 28,
   * 41, 64.
   */
  shadowColorLight: string;
  shadowColorMedium: string;
  shadowColorDark: string;
  cardBgLayer: TwoStops;
  /**
   * The only card layer with a visible gradient is this one in the dark theme, from #20242E to
   * #1A1D26. Elsewhere both stops are equal, which draws a flat surface.
   */
  cardBgRaisedLayer: TwoStops;
  /**
   * The two base colours equal the first stop of the matching layer, in both themes.
   */
  cardBase: string;
  cardBaseRaised: string;
  shieldOffCore: TwoStops;
  shieldOffBorder: string;
  shieldOffInsetTop: string;
  shieldOffInsetBottom: string;
  heroCardOnBase: TwoStops;
  overlay: string;
  /**
   * A colour and not a blur radius: the theme's `background` made slightly transparent.
   */
  backdropBlur: string;
  /**
   * The outer stops are equal, so the band fades back into the colour it started from.
   */
  shimmer: ThreeStops;
  /**
   * Runs from primary to primaryDark; gradientPrimarySubtle takes the same two colours at low
   * opacity.
   */
  gradientPrimary: TwoStops;
  gradientPrimarySubtle: TwoStops;
  gradientAccent: TwoStops;
  gradientSuccess: TwoStops;
}

/**
 * The Theme annotation makes a forgotten colour a compile error. Most borders, pills and tints
 * here are textPrimary with transparency, #11131A being 17, 19, 26, so they darken whatever they
 * lie on. They are written out, so a change of textPrimary doesn't reach them.
 */
export const LightTheme: Theme = {
  id: 'light',
  isDark: false,
  background: '#F5F7FB',
  backgroundSecondary: '#EDF1F7',
  backgroundTertiary: '#FFFFFF',
  backgroundCard: '#FFFFFF',
  backgroundCardSecondary: '#F8FAFD',
  backgroundElevated: '#FFFFFF',
  surface: '#FFFFFF',
  surfaceElevated: '#FFFFFF',
  surfaceHi: '#FFFFFF',
  surfaceOverlay: 'rgba(17,19,26,0.42)',
  modalBackdrop: 'rgba(17,19,26,0.52)',
  textPrimary: '#11131A',
  textSecondary: '#555D6E',
  textTertiary: '#697286',
  textQuaternary: '#AEB5C3',
  textInverse: '#FFFFFF',
  primary: '#6C55E5',
  primaryLight: '#8472EC',
  primaryDark: '#5742C7',
  primarySubtle: '#ECE9FF',
  accent: '#6C55E5',
  accentInk: '#5742C7',
  accent2: '#8472EC',
  accentDeep: '#5742C7',
  accentLight: '#8472EC',
  telegram: '#229ED9',
  telegramLabel: '#1583BC',
  telegramTint: 'rgba(34,158,217,0.10)',
  telegramBorder: 'rgba(34,158,217,0.36)',
  telegramShadow: 'rgba(34,158,217,0.10)',
  success: '#25A86B',
  successLight: '#45CE91',
  successSubtle: '#E5F7EF',
  error: '#C64242',
  errorLight: '#E36B6B',
  errorSubtle: 'rgba(198,66,66,0.10)',
  warning: '#B86D16',
  warningLight: '#D6953A',
  warningSubtle: 'rgba(184,109,22,0.12)',
  info: '#2E69C7',
  infoLight: '#6496E4',
  infoSubtle: '#E8F0FC',
  border: 'rgba(17,19,26,0.09)',
  borderLight: 'rgba(17,19,26,0.06)',
  borderDark: 'rgba(17,19,26,0.13)',
  borderStrong: 'rgba(17,19,26,0.16)',
  borderFocus: '#6C55E5',
  pillBg: 'rgba(17,19,26,0.06)',
  pillBgSubtle: 'rgba(17,19,26,0.04)',
  iconChipBg: 'rgba(17,19,26,0.05)',
  pressTint: 'rgba(17,19,26,0.05)',
  meshGrid: 'rgba(17,19,26,0.045)',
  shadowColor: '#1C2940',
  shadowColorLight: 'rgba(28,41,64,0.04)',
  shadowColorMedium: 'rgba(28,41,64,0.07)',
  shadowColorDark: 'rgba(28,41,64,0.12)',
  cardBgLayer: ['#FFFFFF', '#FFFFFF'],
  cardBgRaisedLayer: ['#FFFFFF', '#FFFFFF'],
  cardBase: '#FFFFFF',
  cardBaseRaised: '#FFFFFF',
  shieldOffCore: ['#FFFFFF', '#EDF1F7'],
  shieldOffBorder: 'rgba(17,19,26,0.10)',
  shieldOffInsetTop: 'rgba(17,19,26,0.05)',
  shieldOffInsetBottom: 'rgba(17,19,26,0.03)',
  heroCardOnBase: ['#FFFFFF', '#F8FAFD'],
  overlay: 'rgba(17,19,26,0.42)',
  backdropBlur: 'rgba(245,247,251,0.88)',
  shimmer: ['#EDF1F7', '#F8FAFD', '#EDF1F7'],
  gradientPrimary: ['#6C55E5', '#5742C7'],
  gradientPrimarySubtle: ['rgba(108,85,229,0.14)', 'rgba(87,66,199,0.08)'],
  gradientAccent: ['#8472EC', '#6C55E5'],
  gradientSuccess: ['#25A86B', '#188653'],
};

/**
 * Has the same fields as the light theme, so a component can read either without asking which it
 * got. Borders and tints are a near-white, 244, 241, 250, at low opacity, which lightens the
 * surface beneath where the light theme darkens it. The accent values are repeated in BrandColors,
 * for example #8B78F2 as accentDark, and have to be changed in both places.
 */
export const DarkTheme: Theme = {
  id: 'dark',
  isDark: true,
  background: '#101116',
  backgroundSecondary: '#0B0C10',
  backgroundTertiary: '#151820',
  backgroundCard: '#1A1D26',
  backgroundCardSecondary: '#151820',
  backgroundElevated: '#20242E',
  surface: '#1A1D26',
  surfaceElevated: '#20242E',
  surfaceHi: '#282D38',
  surfaceOverlay: 'rgba(0,0,0,0.70)',
  modalBackdrop: 'rgba(0,0,0,0.78)',
  textPrimary: '#F5F7FB',
  textSecondary: '#B3BAC8',
  textTertiary: '#7F8797',
  textQuaternary: '#5E6572',
  textInverse: '#101116',
  primary: '#8B78F2',
  primaryLight: '#A89AF7',
  primaryDark: '#705CE0',
  primarySubtle: 'rgba(139,120,242,0.18)',
  accent: '#8B78F2',
  accentInk: '#A89AF7',
  accent2: '#A89AF7',
  accentDeep: '#705CE0',
  accentLight: '#A89AF7',
  telegram: '#229ED9',
  telegramLabel: '#5BBCE0',
  telegramTint: 'rgba(34,158,217,0.18)',
  telegramBorder: 'rgba(34,158,217,0.40)',
  telegramShadow: 'rgba(34,158,217,0.15)',
  success: '#45CE91',
  successLight: '#68DDA8',
  successSubtle: 'rgba(69,206,145,0.16)',
  error: '#E07566',
  errorLight: '#F08A7D',
  errorSubtle: 'rgba(224,117,102,0.16)',
  warning: '#D6A24A',
  warningLight: '#E4B765',
  warningSubtle: 'rgba(214,162,74,0.15)',
  info: '#5B95D6',
  infoLight: '#7DACE0',
  infoSubtle: 'rgba(91,149,214,0.16)',
  border: 'rgba(244,241,250,0.10)',
  borderLight: 'rgba(244,241,250,0.07)',
  borderDark: 'rgba(244,241,250,0.14)',
  borderStrong: 'rgba(244,241,250,0.17)',
  borderFocus: '#8B78F2',
  pillBg: 'rgba(244,241,250,0.07)',
  pillBgSubtle: 'rgba(244,241,250,0.05)',
  iconChipBg: 'rgba(244,241,250,0.06)',
  pressTint: 'rgba(244,241,250,0.06)',
  meshGrid: 'rgba(244,241,250,0.03)',
  shadowColor: '#000000',
  shadowColorLight: 'rgba(0,0,0,0.25)',
  shadowColorMedium: 'rgba(0,0,0,0.40)',
  shadowColorDark: 'rgba(0,0,0,0.55)',
  cardBgLayer: ['#1A1D26', '#1A1D26'],
  cardBgRaisedLayer: ['#20242E', '#1A1D26'],
  cardBase: '#1A1D26',
  cardBaseRaised: '#20242E',
  shieldOffCore: ['#1A1D26', '#0B0C10'],
  shieldOffBorder: 'rgba(244,241,250,0.10)',
  shieldOffInsetTop: 'rgba(0,0,0,0.50)',
  shieldOffInsetBottom: 'rgba(244,241,250,0.03)',
  heroCardOnBase: ['#1A1D26', '#151820'],
  overlay: 'rgba(0,0,0,0.70)',
  backdropBlur: 'rgba(16,17,22,0.87)',
  shimmer: ['#151820', '#20242E', '#151820'],
  gradientPrimary: ['#8B78F2', '#705CE0'],
  gradientPrimarySubtle: ['rgba(139,120,242,0.20)', 'rgba(112,92,224,0.10)'],
  gradientAccent: ['#A89AF7', '#8B78F2'],
  gradientSuccess: ['#45CE91', '#25A86B'],
};

/** The brand's colour scales, the same in both themes. */
export const BrandColors = {
  accentDark: '#8B78F2',
  accent2Dark: '#A89AF7',
  accentDeepDark: '#705CE0',
  accentLight: '#6C55E5',
  accent2Light: '#8472EC',
  accentDeepLight: '#5742C7',
  violet100: '#F4F1FF',
  violet200: '#ECE9FF',
  violet300: '#DBD5FC',
  violet400: '#B6A9F5',
  violet500: '#8B78F2',
  violet600: '#6C55E5',
  violet700: '#5742C7',
  violet800: '#43339D',
  violet900: '#302672',
  indigo500: '#8B78F2',
  indigo600: '#6C55E5',
  indigo700: '#5742C7',
  pink500: '#C75A86',
  pink600: '#A94770',
  rose500: '#B23B2E',
  green400: '#45CE91',
  green500: '#25A86B',
  green600: '#188653',
  red400: '#E07566',
  red500: '#B23B2E',
  red600: '#8E2F25',
  amber400: '#D6A24A',
  amber500: '#B7791F',
  amber600: '#8D5D18',
  blue400: '#5B95D6',
  blue500: '#1E4E8C',
  blue600: '#1A4377',
} as const;
