/*
 * Draws a bar whose filled part is the used share, in the colour that the caller picks.
 */
import { StyleSheet, View } from 'react-native';
import { useRedesignTokens } from '@/ui/redesign';

interface TrafficBarProps {
  /** From 0 to 1. */
  usedRatio: number;
  color: string;
}

/** How much of the free traffic is used. */
export function TrafficBar({ usedRatio, color }: TrafficBarProps) {
  const { sunken } = useRedesignTokens();
  return (
    <View style={[styles.track, { backgroundColor: sunken }]}>
      <View
        testID="traffic-used"
        style={[styles.used, { width: `${usedPercent(usedRatio)}%`, backgroundColor: color }]}
      />
    </View>
  );
}

/** The first bytes already show. */
export function usedPercent(ratio: number): number {
  // A ratio of 0.001 would be 0.1% and is raised to 2%; 0.5 gives 50%, and 1.2 is cut to 100%.
  // Zero, negative numbers and `NaN` give 0.
  return ratio > 0 ? Math.min(100, Math.max(2, ratio * 100)) : 0;
}

const styles = StyleSheet.create({
  track: { height: 7, borderRadius: 4, overflow: 'hidden' },
  used: { height: 7, borderRadius: 4 },
});
