import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { useRedesignTokens } from './redesign';
import { SvgIcon, type IconName } from './SvgIcon';

interface IconDiscProps {
  name: IconName;
  danger?: boolean;
  good?: boolean;
  style?: StyleProp<ViewStyle>;
}

/** The picture above the title of a sheet or card that has one thing to say. */
export function IconDisc({ name, danger, good, style }: IconDiscProps) {
  const tokens = useRedesignTokens();
  const [wash, ink] = danger
    ? [tokens.dangerWash, tokens.danger]
    : good
      ? [tokens.goodWash, tokens.good]
      : [tokens.accentWash, tokens.accentInk];
  return (
    <View style={[styles.disc, { backgroundColor: wash }, style]}>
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
