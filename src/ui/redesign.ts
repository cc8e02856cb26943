import { useTheme, type Theme } from './theme';

/** The colours of the component kit, named by what they are for. */
export interface RedesignTokens {
  theme: Theme;
  isDark: boolean;
  paper: string;
  sunken: string;
  card: string;
  cardAlt: string;
  ink: string;
  inkSoft: string;
  inkDim: string;
  line: string;
  lineStrong: string;
  accent: string;
  accentInk: string;
  accentWash: string;
  good: string;
  goodWash: string;
  warn: string;
  warnWash: string;
  danger: string;
  dangerWash: string;
  onAccent: string;
}

export function useRedesignTokens(): RedesignTokens {
  const { theme } = useTheme();
  return {
    theme,
    isDark: theme.isDark,
    paper: theme.background,
    sunken: theme.backgroundSecondary,
    card: theme.cardBase,
    cardAlt: theme.backgroundCardSecondary,
    ink: theme.textPrimary,
    inkSoft: theme.textSecondary,
    inkDim: theme.textTertiary,
    line: theme.border,
    lineStrong: theme.borderStrong,
    accent: theme.primary,
    accentInk: theme.accentInk,
    accentWash: theme.primarySubtle,
    good: theme.success,
    goodWash: theme.successSubtle,
    warn: theme.warning,
    warnWash: theme.warningSubtle,
    danger: theme.error,
    dangerWash: theme.errorSubtle,
    onAccent: theme.textInverse,
  };
}

/** The space between the top safe-area inset and the content of pages that lay themselves out. */
export const CR_PAGE_TOP_OFFSET = 16;
