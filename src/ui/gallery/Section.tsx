/*
 * Puts a small heading above a group of samples, stacked by default or, with `row`, set side by
 * side and wrapping when the width runs out.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { CREyebrow } from '../CREyebrow';

export function Section({ title, row, children }: { title: string; row?: boolean; children: ReactNode }) {
  return (
    <View style={styles.section}>
      <CREyebrow>{title}</CREyebrow>
      <View style={row ? styles.row : styles.column}>{children}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  section: { gap: 12, marginTop: 8 },
  column: { gap: 12 },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
});
