import type { ReactNode } from 'react';
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { Text } from '@/platform/text';
import { CREyebrow } from './CREyebrow';
import { CRText } from './CRText';
import { useRedesignTokens } from './redesign';
import { Fonts } from './tokens';

interface CRPageHeaderProps {
  eyebrow?: string;
  title: string;
  subtitle?: string;
  right?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

export function CRPageHeader({ eyebrow, title, subtitle, right, style }: CRPageHeaderProps) {
  const { ink } = useRedesignTokens();
  return (
    <View style={[styles.row, style]}>
      <View style={styles.copy}>
        {eyebrow ? <CREyebrow style={styles.eyebrow}>{eyebrow}</CREyebrow> : null}
        <Text role="heading" maxFontSizeMultiplier={1.7} style={[styles.title, { color: ink }]}>
          {title}
        </Text>
        {subtitle ? <CRText style={styles.subtitle}>{subtitle}</CRText> : null}
      </View>
      {right ? <View style={styles.right}>{right}</View> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'flex-start', marginBottom: 14 },
  copy: { flex: 1 },
  eyebrow: { marginBottom: 4 },
  title: { fontSize: 26, lineHeight: 31, fontWeight: '700', fontFamily: Fonts.displayBold },
  subtitle: { marginTop: 6 },
  right: { marginStart: 12, marginTop: 2 },
});
