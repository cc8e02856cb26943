/*
 * Draws an icon on a round, tinted disc, with picture and colours chosen by the status of a check.
 * The check rows use it in the small size and the summary in the large one.
 */
import { StyleSheet, View } from 'react-native';
import type { DiagnosticCheck } from '@/telemetry/selfTest';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon, type IconName } from '@/ui/SvgIcon';

interface TintedIconProps {
  status: DiagnosticCheck['status'];
  /** In place of the status's own picture. */
  name?: IconName;
  size?: 'md' | 'lg';
}

/** The sign of a status, on a light tint of its colour. */
export function TintedIcon({ status, name, size = 'md' }: TintedIconProps) {
  const { good, goodWash, warn, warnWash, danger, dangerWash, inkDim, sunken } = useRedesignTokens();
  // Every status needs an entry, since the lookup below is destructured at once and would throw
  // without one. The const assertion keeps the icon names literal, so that they fit IconName.
  const look = {
    pass: { icon: 'check-circle', color: good, wash: goodWash },
    warn: { icon: 'warning', color: warn, wash: warnWash },
    skipped: { icon: 'info', color: inkDim, wash: sunken },
    fail: { icon: 'alert-circle', color: danger, wash: dangerWash },
  } as const;
  const { icon, color, wash } = look[status];
  return (
    <View style={[styles.disc, styles[size], { backgroundColor: wash }]}>
      <SvgIcon name={name ?? icon} size={size === 'lg' ? 26 : 20} color={color} />
    </View>
  );
}

/**
 * Each radius is half the width, 19 of 38 and 26 of 52, which makes the disc a circle.
 */
const styles = StyleSheet.create({
  disc: { alignItems: 'center', justifyContent: 'center' },
  md: { width: 38, height: 38, borderRadius: 19 },
  lg: { width: 52, height: 52, borderRadius: 26 },
});
