import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from '@/platform/safeArea';

/** Keeps the clock and battery readable over whatever scrolls beneath them. */
export function StatusBarScrim({ color }: { color: string }) {
  const { top } = useSafeAreaInsets();
  if (top <= 0) return null;
  return <View style={[styles.scrim, { height: top, backgroundColor: color }]} />;
}

const styles = StyleSheet.create({
  scrim: { position: 'absolute', top: 0, left: 0, right: 0, pointerEvents: 'none' },
});
