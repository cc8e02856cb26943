/*
 * Shows a message with an icon on a tinted background, both coloured by the type of message. Icon
 * and text are grouped as one accessible element in a polite live region, and only an error also
 * has the alert role.
 */
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { Text } from '@/platform/text';
import { SvgIcon, type IconName } from './SvgIcon';
import { useTheme } from './theme';
import { Fonts } from './tokens';

interface InlineBannerProps {
  message: string;
  type?: 'info' | 'warning' | 'error' | 'success';
  icon?: IconName;
  style?: StyleProp<ViewStyle>;
}

/** A message inside a screen, announced without interrupting. */
export function InlineBanner({ message, type = 'info', icon, style }: InlineBannerProps) {
  const { theme } = useTheme();
  // Each tone brings a default icon, which the caller's `icon` replaces.
  const tones = {
    info: { wash: theme.infoSubtle, ink: theme.info, icon: 'info' },
    warning: { wash: theme.warningSubtle, ink: theme.warning, icon: 'warning' },
    error: { wash: theme.errorSubtle, ink: theme.error, icon: 'error' },
    success: { wash: theme.successSubtle, ink: theme.success, icon: 'info' },
  } as const;
  // A type that isn't in the table at run time is shown as `info`. `Object.hasOwn` also keeps out
  // inherited names such as `toString`, which a plain lookup would find.
  const tone = Object.hasOwn(tones, type) ? tones[type] : tones.info;
  return (
    <View
      accessible
      role={type === 'error' ? 'alert' : undefined}
      aria-live="polite"
      style={[styles.banner, { backgroundColor: tone.wash }, style]}
    >
      <SvgIcon name={icon ?? tone.icon} size={20} color={tone.ink} style={styles.icon} />
      <Text style={[styles.message, { color: tone.ink }]}>{message}</Text>
    </View>
  );
}

/**
 * `flex-start` keeps the icon beside the first line of a message that wraps.
 */
const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: 12,
    padding: 16,
    borderRadius: 12,
    marginVertical: 8,
  },
  icon: { marginTop: 2 },
  message: { flex: 1, fontSize: 14, lineHeight: 20, fontFamily: Fonts.body },
});
