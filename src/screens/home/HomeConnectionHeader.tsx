import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRTitle } from '@/ui/CRTitle';

interface HomeConnectionHeaderProps {
  title: string;
  /** Height is scarce: the chips stand beside the title instead of below it. */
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
  // Room for one row of chips, which come and go while a finger is on its way to the toggle.
  below: { minHeight: 38, paddingTop: 8 },
});
