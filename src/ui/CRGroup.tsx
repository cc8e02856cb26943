/*
 * Stacks an eyebrow caption and a card, with the rows given as children inside the card.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { CRCard } from './CRCard';
import { CREyebrow } from './CREyebrow';

/** A caption over a card of rows. */
export function CRGroup({ title, children }: { title: string; children: ReactNode }) {
  // The card's own padding of 18 is switched off because styles.rows sets it, with just 2 above
  // and below.
  return (
    <View style={styles.group}>
      <CREyebrow>{title}</CREyebrow>
      <CRCard padding={0}>
        <View style={styles.rows}>{children}</View>
      </CRCard>
    </View>
  );
}

const styles = StyleSheet.create({
  group: { gap: 8 },
  rows: { paddingHorizontal: 18, paddingVertical: 2 },
});
