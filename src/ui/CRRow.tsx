import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { useRedesignTokens } from './redesign';
import { SvgIcon, type IconName } from './SvgIcon';
import { useLargeText, useTextWidth } from './textScaling';
import { FONT_SCALE, Fonts } from './tokens';
import { rowFrame } from './rowFrame';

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
  /** What a press does, where it doesn't lead to another page. */
  pressIcon?: IconName;
}

/** Beside a value the label and its note have at least this width. */
const LONG_WORD = 110;

/** One row of a settings list. What has no room at its end, as with large text, moves under the label. */
export function CRRow(props: CRRowProps) {
  const { icon, label, sub, value, last = false, onPress, right, monoValue } = props;
  const { ink, inkSoft, inkDim, line } = useRedesignTokens();
  const large = useLargeText();
  const wordWidth = useTextWidth(LONG_WORD, FONT_SCALE.row);
  const mono = monoValue ? styles.mono : null;
  const chevron =
    onPress && !right ? <SvgIcon name={props.pressIcon ?? 'chevron-right'} size={18} color={inkDim} /> : null;
  const frame = [rowFrame.row, { borderBottomColor: line }, last && rowFrame.last];

  const valueBeside = Boolean(value) && !right && !large;
  const content = (
    <>
      {icon && !large ? (
        <View style={styles.icon}>
          <SvgIcon name={icon} size={21} color={inkSoft} />
        </View>
      ) : null}
      <View style={styles.middle}>
        <View style={[styles.copy, valueBeside && { flexBasis: sub ? wordWidth : 'auto' }]}>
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
        {valueBeside ? (
          <Text
            numberOfLines={2}
            maxFontSizeMultiplier={FONT_SCALE.row}
            style={[styles.value, { color: inkSoft }, mono]}
          >
            {value}
          </Text>
        ) : null}
      </View>
      {large ? chevron : (right ?? chevron)}
    </>
  );

  if (!onPress) return <View style={frame}>{content}</View>;
  return (
    <Pressable role="button" onPress={onPress} style={({ pressed }) => [frame, pressed && rowFrame.pressed]}>
      {content}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  icon: { width: 22, alignItems: 'center' },
  // A value that has no room beside the label goes below it.
  middle: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 14, rowGap: 2 },
  copy: { flexGrow: 1, flexShrink: 1, flexBasis: 0 },
  label: { fontSize: 15, lineHeight: 20, fontWeight: '600', fontFamily: Fonts.bodyMedium },
  sub: { marginTop: 2, fontSize: 13, lineHeight: 17, fontFamily: Fonts.body },
  value: {
    flexShrink: 1,
    maxWidth: '100%',
    fontSize: 14,
    lineHeight: 18,
    fontWeight: '500',
    fontFamily: Fonts.bodyMedium,
  },
  mono: { fontFamily: Fonts.mono, fontVariant: ['tabular-nums'] },
  below: { marginTop: 10, alignItems: 'flex-start' },
});
