/*
 * Draws the application's icon in a rounded frame, in the light or dark picture that suits the
 * theme, and hides it from screen readers.
 */
import { Image, StyleSheet, View } from 'react-native';
import { useTheme } from './theme';

const LIGHT_ICON = require('@/assets/brand/corvath-icon.png');
const DARK_ICON = require('@/assets/brand/corvath-icon-dark.png');

interface BrandAppIconProps {
  size?: number;
}

export function BrandAppIcon({ size = 44 }: BrandAppIconProps) {
  const { isDark } = useTheme();
  // The corners grow with the size: 44 gives 9.68, rounded to 10. The picture inside the border of
  // 1 gets 9, and never less than 0.
  const radius = Math.round(size * 0.22);
  return (
    <View
      aria-hidden
      style={[
        styles.frame,
        {
          width: size,
          height: size,
          borderRadius: radius,
          borderColor: isDark ? 'rgba(255,255,255,0.1)' : 'rgba(0,0,0,0.1)',
        },
      ]}
    >
      <Image
        source={isDark ? DARK_ICON : LIGHT_ICON}
        resizeMode="cover"
        style={[styles.image, { borderRadius: Math.max(0, radius - 1) }]}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { borderWidth: 1, overflow: 'hidden', pointerEvents: 'none' },
  image: { width: '100%', height: '100%' },
});
