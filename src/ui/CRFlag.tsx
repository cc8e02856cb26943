/*
 * Draws a round disc for a country code. An emoji given by the caller is used first, then one
 * worked out from the code, and stripes from flagGradientForCode fill the disc when neither is
 * there.
 */
import { StyleSheet, View } from 'react-native';
import { Text } from '@/platform/text';
import { flagGradientForCode } from './flagGradients';
import { useRedesignTokens } from './redesign';

interface CRFlagProps {
  code?: string;
  size?: number;
  /** Wins over the code. */
  emoji?: string;
}

/** A country's disc: its flag, or its colours as stripes where no flag is known. */
export function CRFlag({ code = 'XX', size = 40, emoji }: CRFlagProps) {
  const { sunken, ink, isDark } = useRedesignTokens();
  const flag = emoji || flagEmoji(code);
  const disc = {
    width: size,
    height: size,
    borderRadius: size / 2,
    borderColor: isDark ? 'rgba(255,255,255,0.10)' : 'rgba(0,0,0,0.10)',
  };
  if (flag) {
    // The disc has a fixed size, so the flag ignores the system's font scale and is sized from the
    // disc: 20.8 with a line of 24.8 at size 40.
    return (
      <View style={[styles.disc, disc, { backgroundColor: sunken }]}>
        <Text allowFontScaling={false} style={{ fontSize: size * 0.52, lineHeight: size * 0.62, color: ink }}>
          {flag}
        </Text>
      </View>
    );
  }
  return (
    <View style={[styles.disc, disc]}>
      {flagGradientForCode(code).map((color, index) => (
        <View key={index} style={[styles.stripe, { backgroundColor: color }]} />
      ))}
    </View>
  );
}

const REGIONAL_A = 0x1f1e6;

/**
 * Moves each letter to its regional indicator; two of these in a row are shown as a flag. "de"
 * becomes "DE", then offsets 3 and 4, giving 0x1F1E9 and 0x1F1EA. XX, the default code, and
 * whatever isn't two Latin letters give null.
 */
function flagEmoji(code: string): string | null {
  const letters = code.trim().toUpperCase();
  if (!/^[A-Z]{2}$/.test(letters) || letters === 'XX') return null;
  return String.fromCodePoint(...[...letters].map((letter) => REGIONAL_A + letter.charCodeAt(0) - 65));
}

const styles = StyleSheet.create({
  disc: {
    flexShrink: 0,
    overflow: 'hidden',
    borderWidth: StyleSheet.hairlineWidth,
    alignItems: 'center',
    justifyContent: 'center',
  },
  stripe: { flex: 1, alignSelf: 'stretch' },
});
