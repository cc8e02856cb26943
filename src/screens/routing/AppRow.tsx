/*
 * Draws one installed application as a checkbox row: its label above its package name, and a box
 * that fills with the accent colour when the application is excluded. The row keeps no state.
 * Exclusion and position come in as props, and a press only hands the package name to the parent,
 * so the tick does not change until the parent passes a new isExcluded.
 */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { useRedesignTokens } from '@/ui/redesign';
import { useRowStyle } from '@/ui/rowStyle';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import type { InstalledApp } from './splitTunnel';

interface AppRowProps {
  app: InstalledApp;
  isExcluded: boolean;
  /**
   * In a list of one row, first and last are both true.
   */
  first: boolean;
  last: boolean;
  /**
   * Gets the package name as an argument, so a list can share one function among its rows instead
   * of making one for each.
   */
  onPress: (packageName: string) => void;
}

/**
 * memo compares each prop by identity. After a toggle only the row whose isExcluded changed is
 * drawn again, as long as the parent passes the same app objects and the same onPress; an inline
 * arrow there would redraw them all.
 */
export const AppRow = memo(function AppRow({ app, isExcluded, first, last, onPress }: AppRowProps) {
  const { ink, inkSoft, accent, lineStrong } = useRedesignTokens();
  // Stands first in the style array below, so styles.row wins wherever both set the same property.
  const rowStyle = useRowStyle({ first, last });
  return (
    <Pressable
      role="checkbox"
      aria-label={app.label}
      aria-checked={isExcluded}
      onPress={() => onPress(app.packageName)}
      style={({ pressed }) => [rowStyle, styles.row, pressed && styles.pressed]}
    >
      <View style={styles.texts}>
        <Text numberOfLines={1} maxFontSizeMultiplier={FONT_SCALE.row} style={[styles.label, { color: ink }]}>
          {app.label}
        </Text>
        <Text
          numberOfLines={1}
          maxFontSizeMultiplier={FONT_SCALE.row}
          style={[styles.name, { color: inkSoft }]}
        >
          {app.packageName}
        </Text>
      </View>
      <View
        style={[
          styles.box,
          { borderColor: isExcluded ? accent : lineStrong },
          isExcluded && { backgroundColor: accent },
        ]}
      >
        {isExcluded ? <SvgIcon name="check" size={16} color="#FFFFFF" /> : null}
      </View>
    </Pressable>
  );
});

const styles = StyleSheet.create({
  row: { minHeight: 64, gap: 14, paddingVertical: 10, paddingHorizontal: 18 },
  pressed: { opacity: 0.72 },
  texts: { flex: 1 },
  label: { fontSize: 15, lineHeight: 20, fontWeight: '600', fontFamily: Fonts.bodyMedium },
  name: { marginTop: 2, fontSize: 13, lineHeight: 17, fontFamily: Fonts.body },
  box: {
    width: 24,
    height: 24,
    borderRadius: 7,
    borderWidth: 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
