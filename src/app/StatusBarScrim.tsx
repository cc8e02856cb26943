import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { useStore } from '@/tools/store';
import { topRoom } from '@/ui/topRoom';

/** Keeps the clock, the battery and the notes below them readable over whatever scrolls beneath. */
export function StatusBarScrim({ color }: { color: string }) {
  const height = useSafeAreaInsets().top + useStore(topRoom);
  if (height <= 0) return null;
  return <View style={[styles.scrim, { height, backgroundColor: color }]} />;
}

const styles = StyleSheet.create({
  scrim: { position: 'absolute', top: 0, left: 0, right: 0, pointerEvents: 'none' },
});
