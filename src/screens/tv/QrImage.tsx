/*
 * Turns a text into a QR code drawn as a single SVG path. The path is measured in modules, and the
 * view box stretches it to a fixed size, so a longer text gives smaller modules and not a larger
 * picture.
 */
import encodeQr from 'qrcode-generator';
import { StyleSheet, View } from 'react-native';
import { Path, Svg } from '@/platform/svg';

/** Cameras need this much light around the code, in modules. */
const QUIET = 4;
const SIZE = 204;

/** The QR code of a text. */
export function QrImage({ url }: { url: string }) {
  const { path, side } = drawQr(url);
  return (
    <View aria-hidden style={styles.paper}>
      <Svg width={SIZE} height={SIZE} viewBox={`0 0 ${side} ${side}`}>
        <Path d={path} fill="#101116" />
      </Svg>
    </View>
  );
}

/**
 * Type 0 lets the library pick the smallest code that holds the text. With 21 modules, side is 21
 * + 2 × 4 = 29, and a dark module at row 0, column 0 becomes "M4 4h1v1h-1z".
 */
export function drawQr(text: string): { path: string; side: number } {
  const code = encodeQr(0, 'M');
  code.addData(text);
  code.make();
  const count = code.getModuleCount();
  let path = '';
  for (let row = 0; row < count; row++) {
    for (let column = 0; column < count; column++) {
      if (code.isDark(row, column)) path += `M${column + QUIET} ${row + QUIET}h1v1h-1z`;
    }
  }
  return { path, side: count + 2 * QUIET };
}

const styles = StyleSheet.create({
  paper: { width: SIZE, height: SIZE, borderRadius: 8, overflow: 'hidden', backgroundColor: '#ffffff' },
});
