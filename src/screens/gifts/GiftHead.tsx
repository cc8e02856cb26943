/*
 * Draws the picture, centred title and optional body that head a gift screen; it keeps no state,
 * and the caller supplies finished texts.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';

interface GiftHeadProps {
  picture: ReactNode;
  title: string;
  /**
   * When this is left out or empty no text element is drawn, so the gap above it goes too.
   */
  body?: string;
}

/** What a gift screen has to say, under its picture. */
export function GiftHead({ picture, title, body }: GiftHeadProps) {
  return (
    <View style={styles.head}>
      <View style={styles.picture}>{picture}</View>
      <CRTitle heading style={styles.title}>
        {title}
      </CRTitle>
      {body ? <CRText style={styles.body}>{body}</CRText> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  head: { gap: 8, marginBottom: 4 },
  picture: { alignItems: 'center', marginTop: 8 },
  title: { textAlign: 'center' },
  body: { fontSize: 15, lineHeight: 22, textAlign: 'center' },
});
