/*
 * Stacks the brand line, the page's title and whatever the caller adds below them, 4 points apart;
 * without children, the title simply comes last.
 */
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
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ header: { gap: 4 } });
