import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { useRedesignTokens } from './redesign';
import { SvgIcon, type IconName } from './SvgIcon';
import { useLargeText } from './textScaling';
import { FONT_SCALE, Fonts } from './tokens';

export interface CRRowProps {
  icon?: IconName;
  label: string;
  sub?: string;
  value?: string;
  /** No divider below. */
  last?: boolean;
  /** Makes the row a button with a chevron. */
  onPress?: () => void;
  /** In place of the value and the chevron. */
  right?: ReactNode;
  monoValue?: boolean;
}

/** One row of a settings list. With large text what stands at its end moves under the label. */
export function CRRow({ icon, label, sub, value, last = false, onPress, right, monoValue }: CRRowProps) {
  const { ink, inkSoft, inkDim, line } = useRedesignTokens();
  const large = useLargeText();
  const mono = monoValue ? styles.mono : null;
  const chevron = onPress && !right ? <SvgIcon name="chevron-right" size={18} color={inkDim} /> : null;
  const frame = [styles.row, { borderBottomColor: line }, last && styles.last];

  const content = (
    <>
      {icon && !large ? (
        <View style={styles.icon}>
          <SvgIcon name={icon} size={21} color={inkSoft} />
        </View>
      ) : null}
      <View style={styles.copy}>
        <Text
          android_hyphenationFrequency="normal"
          maxFontSizeMultiplier={FONT_SCALE.row}
          style={[styles.label, { color: ink }]}
        >
          {label}
        </Text>
        {sub ? (
          <Text maxFontSizeMultiplier={FONT_SCALE.row} style={[styles.sub, { color: inkSoft }]}>
            {sub}
          </Text>
        ) : null}
        {large && value && !right ? (
          <Text maxFontSizeMultiplier={FONT_SCALE.row} style={[styles.sub, { color: inkSoft }, mono]}>
            {value}
          </Text>
        ) : null}
        {large && right ? <View style={styles.below}>{right}</View> : null}
      </View>
      {large ? (
        chevron
      ) : right ? (
        right
      ) : (
        <>
          {value ? (
            <Text
              numberOfLines={1}
              maxFontSizeMultiplier={FONT_SCALE.row}
              style={[styles.value, { color: inkSoft }, mono]}
            >
              {value}
            </Text>
          ) : null}
          {chevron}
        </>
      )}
    </>
  );

  if (!onPress) return <View style={frame}>{content}</View>;
  return (
    <Pressable role="button" onPress={onPress} style={({ pressed }) => [frame, pressed && styles.pressed]}>
      {content}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 64,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    paddingVertical: 12,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  last: { borderBottomWidth: 0 },
  pressed: { opacity: 0.72 },
  icon: { width: 22, alignItems: 'center' },
  // A long value gives way before the label breaks within a word.
  copy: { flex: 1, minWidth: '32%' },
  label: { fontSize: 15, lineHeight: 20, fontWeight: '600', fontFamily: Fonts.bodyMedium },
  sub: { marginTop: 2, fontSize: 13, lineHeight: 17, fontFamily: Fonts.body },
  value: {
    flexShrink: 1,
    maxWidth: '45%',
    fontSize: 14,
    lineHeight: 18,
    fontWeight: '500',
    fontFamily: Fonts.bodyMedium,
  },
  mono: { fontFamily: Fonts.mono, fontVariant: ['tabular-nums'] },
  below: { marginTop: 10, alignItems: 'flex-start' },
});
