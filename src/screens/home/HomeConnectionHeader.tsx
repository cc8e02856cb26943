import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRTitle } from '@/ui/CRTitle';

interface HomeConnectionHeaderProps {
  title: string;
  /** On a phone on its side the chips stand beside the title, since there is no height to spare. */
  isLow?: boolean;
  children?: ReactNode;
}

export function HomeConnectionHeader({ title, isLow, children }: HomeConnectionHeaderProps) {
  return (
    <View style={isLow && styles.row}>
      <View style={[styles.texts, isLow && styles.first]}>
        <CREyebrow>Corvath</CREyebrow>
        <CRTitle numberOfLines={isLow ? 1 : undefined}>{title}</CRTitle>
      </View>
      <View style={isLow ? styles.beside : styles.below}>{children}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 12 },
  texts: { gap: 4 },
  first: { maxWidth: '60%' },
  beside: { flexShrink: 1 },
  // Always has room for one row of chips: when one comes or goes, the toggle must not move under a finger.
  below: { minHeight: 38, paddingTop: 8 },
});
