/*
 * Draws a round headset badge whose radius and icon both follow from the one size, so 38 gives a
 * radius of 19 and an icon of 19. Rounding keeps the icon size whole when the size is odd.
 */
import { StyleSheet, View } from 'react-native';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';

export const AVATAR_SIZE = 32;

export function AgentAvatar({ size = AVATAR_SIZE }: { size?: number }) {
  const { accentWash, accentInk } = useRedesignTokens();
  return (
    <View
      style={[
        styles.avatar,
        { width: size, height: size, borderRadius: size / 2, backgroundColor: accentWash },
      ]}
    >
      <SvgIcon name="headset" size={Math.round(size / 2)} color={accentInk} />
    </View>
  );
}

const styles = StyleSheet.create({ avatar: { alignItems: 'center', justifyContent: 'center' } });
