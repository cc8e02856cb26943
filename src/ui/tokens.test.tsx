/*
 * Checks the numbers that layouts rest on: spacing, column widths, the limits for wide windows and
 * large text, and the scaling of text. The window is set before each hook or component is
 * rendered, or changed under a mounted one to see it follow.
 */
import { render, renderHook } from '@testing-library/react-native';
import { StyleSheet } from 'react-native';
import { Text } from '@/platform/text';
import { flagGradientForCode, FLAG_GRADIENTS } from './flagGradients';
import { setWindow } from './testing';
import { installTextScalingLimits, useLargeText } from './textScaling';
import { DS } from './tokens';
import { useWideLayout } from './useWideLayout';

jest.useFakeTimers();

test('measures', () => {
  // The indent is 22 of screen padding, the icon's width and 12 of spacing: 22 + 40 + 12 = 74, and
  // 34 without an icon.
  expect([DS.dividerIndent(), DS.dividerIndent(0), DS.sp(3)]).toEqual([74, 34, 12]);
  // The column is the window less 44, held between 0 and 520: 30 would give -14, 400 gives 356,
  // and 1000 is capped.
  expect([30, 400, 1000].map(DS.layout.contentColumnWidth)).toEqual([0, 356, 520]);
});

test('a flag is found by any spelling of its code, and unknown ones are neutral', () => {
  expect(flagGradientForCode(' de ')).toEqual(['#000000', '#DD0000', '#FFCE00']);
  // `constructor` is a name that plain objects inherit, so a bare lookup could return a function
  // in place of colours.
  for (const code of ['ZZ', '', 'constructor']) expect(flagGradientForCode(code)).toBe(FLAG_GRADIENTS.XX);
});

// Both limits are met exactly: 700 is already wide, while a square of 900 is not wider than high
// and keeps 520.
test.each([
  [699, 400, false, 520],
  [700, 1000, true, 520],
  [900, 899, true, 760],
  [900, 900, true, 520],
])('a window of %d by %d', (width, height, isWide, maxContentWidth) => {
  setWindow({ width, height });
  expect(renderHook(useWideLayout).result.current).toMatchObject({ isWide, maxContentWidth });
});

test('large text begins at 1.6', () => {
  setWindow({ fontScale: 1.59 });
  const { result } = renderHook(useLargeText);
  expect(result.current).toBe(false);
  setWindow({ fontScale: 1.6 });
  expect(result.current).toBe(true);
});

test('texts grow to twice their size at most, unless they say otherwise', () => {
  installTextScalingLimits();
  setWindow({ fontScale: 3 });
  const style = { fontSize: 20, lineHeight: 30, letterSpacing: 1 };
  const { getByText } = render(
    <>
      <Text style={style}>general</Text>
      <Text>of no size</Text>
      <Text style={style} maxFontSizeMultiplier={1.5}>
        tight
      </Text>
      <Text allowFontScaling={false} style={style}>
        fixed
      </Text>
    </>,
  );
  const measures = (text: string) => {
    const { fontSize, lineHeight, letterSpacing } = StyleSheet.flatten(getByText(text).props.style);
    return [getByText(text).props.allowFontScaling, fontSize, lineHeight, letterSpacing];
  };
  // The font scale of 3 is cut to 2, so 20, 30 and 1 double. System scaling is off because the
  // sizes already contain the factor.
  expect(measures('general')).toEqual([false, 40, 60, 2]);
  expect(measures('of no size')).toEqual([false, 28, undefined, undefined]);
  expect(measures('tight')).toEqual([false, 30, 45, 1.5]);
  expect(measures('fixed')).toEqual([false, 20, 30, 1]);
});
