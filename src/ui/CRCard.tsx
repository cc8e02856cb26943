import { memo, type ReactNode } from 'react';
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { useRedesignTokens } from './redesign';
import { radius as radii } from './tokens';

interface CRCardProps {
  children?: ReactNode;
  /** The alternate surface, for a card that stands beside plain ones. */
  alt?: boolean;
  accent?: boolean;
  /** Inverted: dark on a light page and the other way round. */
  ink?: boolean;
  padding?: number;
  radius?: number;
  style?: StyleProp<ViewStyle>;
}

export const CRCard = memo(function CRCard(props: CRCardProps) {
  const {
    children,
    alt = false,
    accent = false,
    ink = false,
    padding = 18,
    radius = radii.lg,
    style,
  } = props;
  const tokens = useRedesignTokens();
  const surface = ink ? tokens.ink : accent ? tokens.accentWash : alt ? tokens.cardAlt : tokens.card;
  return (
    <View
      style={[
        styles.card,
        {
          // Not as `padding`: in a browser that would count more than what a style says of one side.
          paddingHorizontal: padding,
          paddingVertical: padding,
          borderRadius: radius,
          backgroundColor: surface,
          borderColor: accent ? tokens.accent : tokens.line,
          shadowOpacity: tokens.isDark ? 0 : 0.055,
        },
        style,
      ]}
    >
      {children}
    </View>
  );
});

export default CRCard;

const styles = StyleSheet.create({
  card: {
    borderWidth: StyleSheet.hairlineWidth,
    shadowColor: '#1C2940',
    shadowOffset: { width: 0, height: 4 },
    shadowRadius: 16,
    elevation: 1,
  },
});
