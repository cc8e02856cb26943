import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRTitle } from '@/ui/CRTitle';

interface HomeConnectionHeaderProps {
  title: string;
  /** The header stands beside the cards, where height is scarce: the chips stand beside the title. */
  wide?: boolean;
  children?: ReactNode;
}

export function HomeConnectionHeader({ title, wide, children }: HomeConnectionHeaderProps) {
  return (
    <View style={wide && styles.row}>
      <View style={[styles.texts, wide && styles.first]}>
        <CREyebrow>Corvath</CREyebrow>
        <CRTitle>{title}</CRTitle>
      </View>
      <View style={wide ? styles.beside : styles.below}>{children}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 12 },
  texts: { gap: 4 },
  first: { flexGrow: 1 },
  beside: { flexShrink: 1 },
  // Room for one row of chips, which come and go while a finger is on its way to the toggle.
  below: { minHeight: 38, paddingTop: 8 },
});
