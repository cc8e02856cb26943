/*
 * Fills the space of its parent with the icon, the wordmark and a short bar that travels along a
 * track. One animated value from 0 to 1 drives the bar, and the track's hidden overflow cuts off
 * whatever part of it lies outside.
 */
import { Animated, Easing, StyleSheet, View } from 'react-native';
import { LeftToRight } from '@/platform/layoutDirection';
import { StatusBar } from '@/platform/statusBar';
import { Text } from '@/platform/text';
import { useSweep } from '@/ui/animation';
import { useRedesignTokens } from '@/ui/redesign';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import { BrandAppIcon } from '@/ui/BrandAppIcon';

const TRACK = 96;
const BAR = 32;
/**
 * Made once outside the component, so that every render hands the sweep the same function.
 */
const EASING = Easing.inOut(Easing.cubic);

/** Stands in for the interface while the session is restored. */
export function LaunchScreen() {
  const { paper, ink, sunken, accent } = useRedesignTokens();
  const sweep = useSweep(1100, EASING);
  // The bar starts at -32, just outside the track's left edge, and ends at 96, just past its right
  // one, so it is out of sight at both ends. Halfway it stands at 32, the exact middle.
  const translateX = sweep.interpolate({ inputRange: [0, 1], outputRange: [-BAR, TRACK] });
  return (
    <View style={[styles.screen, { backgroundColor: paper }]}>
      <StatusBar hidden />
      <BrandAppIcon size={96} />
      <Text maxFontSizeMultiplier={FONT_SCALE.display} style={[styles.wordmark, { color: ink }]}>
        Corvath
      </Text>
      <LeftToRight style={[styles.track, { backgroundColor: sunken }]}>
        <Animated.View style={[styles.bar, { backgroundColor: accent, transform: [{ translateX }] }]} />
      </LeftToRight>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: {
    ...StyleSheet.absoluteFill,
    zIndex: 1000,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 20,
  },
  wordmark: { fontSize: 28, lineHeight: 34, fontWeight: '700', fontFamily: Fonts.displayBold },
  track: { width: TRACK, height: 3, borderRadius: 1.5, overflow: 'hidden' },
  bar: { width: BAR, height: 3, borderRadius: 1.5 },
});
