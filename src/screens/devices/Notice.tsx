/*
 * Draws a coloured box with an icon, a title and a text. The tone alone picks the colours and how
 * urgently a screen reader treats the box.
 */
import { StyleSheet, View } from 'react-native';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon, type IconName } from '@/ui/SvgIcon';
import { radius } from '@/ui/tokens';

interface NoticeProps {
  icon: IconName;
  tone: 'warn' | 'danger' | 'accent';
  title: string;
  text: string;
}

/** What stands in the way, with a word about what helps. */
export function Notice({ icon, tone, title, text }: NoticeProps) {
  const { warn, warnWash, danger, dangerWash, accentInk, accentWash } = useRedesignTokens();
  // Each tone maps to a pair of foreground and background; as const keeps the pairs as tuples for
  // the destructuring. A new tone needs an entry here.
  const [color, wash] = {
    warn: [warn, warnWash] as const,
    danger: [danger, dangerWash] as const,
    accent: [accentInk, accentWash] as const,
  }[tone];
  // Grouped as one accessible element, so title and text are read together. Only danger takes the
  // alert role.
  return (
    <View
      accessible
      role={tone === 'danger' ? 'alert' : undefined}
      aria-live="polite"
      style={[styles.notice, { backgroundColor: wash }]}
    >
      <SvgIcon name={icon} size={20} color={color} style={styles.icon} />
      <View style={styles.texts}>
        <CRText tone="primary" strong>
          {title}
        </CRText>
        <CRText tone="primary">{text}</CRText>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  notice: { flexDirection: 'row', gap: 12, padding: 14, borderRadius: radius.md },
  icon: { marginTop: 1 },
  texts: { flex: 1, gap: 2 },
});
