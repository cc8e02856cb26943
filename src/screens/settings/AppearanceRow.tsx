/*
 * Lets the user choose the theme: the row names the preference in force, and the segmented control
 * below it writes a new one straight to the theme hook.
 */
import { StyleSheet, View } from 'react-native';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { CRRow } from '@/ui/CRRow';
import { useRedesignTokens } from '@/ui/redesign';
import { SegmentedControl } from '@/ui/SegmentedControl';
import { useTheme, type ThemePreference } from '@/ui/theme';

/**
 * The Record type makes the compiler ask for a label for each preference. The order of the keys is
 * also the order of the segments.
 */
const LABELS: Record<ThemePreference, TextKey> = {
  system: 'settings.themeAuto',
  light: 'settings.themeLight',
  dark: 'settings.themeDark',
};

export function AppearanceRow() {
  const { t } = useTranslation();
  const { line } = useRedesignTokens();
  const { themePreference, setThemePreference } = useTheme();
  // Object.keys is typed as plain strings; the cast holds because LABELS has exactly these keys.
  const preferences = Object.keys(LABELS) as ThemePreference[];
  return (
    <View style={[styles.row, { borderBottomColor: line }]}>
      <CRRow last icon="moon" label={t('settings.appearance')} sub={t(LABELS[themePreference])} />
      <SegmentedControl
        label={t('settings.appearance')}
        options={preferences.map((value) => ({ value, label: t(LABELS[value]) }))}
        value={themePreference}
        onChange={setThemePreference}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { paddingBottom: 14, borderBottomWidth: StyleSheet.hairlineWidth },
});
