import { useEffect } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';
import { LeftToRight } from '@/platform/layoutDirection';
import { StatusBar } from '@/platform/statusBar';
import { Text } from '@/platform/text';
import { fade, useAnimatedValue } from '@/ui/animation';
import { useRedesignTokens } from '@/ui/redesign';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import { useReducedMotion } from '@/ui/useReducedMotion';
import { BrandAppIcon } from './BrandAppIcon';

const TRACK = 96;
const BAR = 32;

/** Stands in for the interface while the session is restored. */
export function LaunchScreen() {
  const { paper, ink, sunken, accent } = useRedesignTokens();
  const offset = useBarOffset();
  return (
    <View style={[styles.screen, { backgroundColor: paper }]}>
      <StatusBar hidden />
      <BrandAppIcon size={96} />
      <Text maxFontSizeMultiplier={FONT_SCALE.display} style={[styles.wordmark, { color: ink }]}>
        Corvath
      </Text>
      <LeftToRight style={[styles.track, { backgroundColor: sunken }]}>
        <Animated.View
          style={[styles.bar, { backgroundColor: accent, transform: [{ translateX: offset }] }]}
        />
      </LeftToRight>
    </View>
  );
}

function useBarOffset(): Animated.Value {
  const reduced = useReducedMotion();
  const offset = useAnimatedValue((TRACK - BAR) / 2);
  useEffect(() => {
    if (reduced) {
      offset.setValue((TRACK - BAR) / 2);
      return;
    }
    offset.setValue(-BAR);
    const loop = Animated.loop(fade(offset, TRACK, 1100, Easing.inOut(Easing.cubic)));
    loop.start();
    return () => loop.stop();
  }, [reduced, offset]);
  return offset;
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
