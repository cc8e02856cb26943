/*
 * Draws an icon on a round, tinted disc, with both colours taken from the theme.
 */
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { useRedesignTokens } from './redesign';
import { SvgIcon, type IconName } from './SvgIcon';

interface IconDiscProps {
  name: IconName;
  danger?: boolean;
  good?: boolean;
  warn?: boolean;
  style?: StyleProp<ViewStyle>;
}

/** The picture above the title of a sheet or card that has one thing to say. */
export function IconDisc({ name, danger, good, warn, style }: IconDiscProps) {
  const tokens = useRedesignTokens();
  // With several flags set, `danger` wins over `good`, and `good` over `warn`.
  const tone = danger ? 'danger' : good ? 'good' : warn ? 'warn' : null;
  // A tone such as `danger` pairs the token `danger` with `dangerWash`, while no tone pairs
  // `accentInk` with `accentWash`. A new tone therefore needs both tokens.
  const ink = tone ? tokens[tone] : tokens.accentInk;
  return (
    <View style={[styles.disc, { backgroundColor: tokens[`${tone ?? 'accent'}Wash`] }, style]}>
      <SvgIcon name={name} size={26} color={ink} />
    </View>
  );
}

const styles = StyleSheet.create({
  disc: {
    width: 60,
    height: 60,
    borderRadius: 30,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: 14,
  },
});
