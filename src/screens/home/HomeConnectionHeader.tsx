import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRTitle } from '@/ui/CRTitle';

interface HomeConnectionHeaderProps {
  title: string;
  children?: ReactNode;
}

export function HomeConnectionHeader({ title, children }: HomeConnectionHeaderProps) {
  return (
    <View style={styles.header}>
      <CREyebrow>Corvath</CREyebrow>
      <CRTitle>{title}</CRTitle>
      <View style={styles.below}>{children}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  header: { gap: 4 },
  // Room for one row of chips, which come and go while a finger is on its way to the toggle.
  below: { minHeight: 34, paddingTop: 4 },
});
