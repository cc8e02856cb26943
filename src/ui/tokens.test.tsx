import { render, renderHook } from '@testing-library/react-native';
import { Text } from '@/platform/text';
import { flagGradientForCode, FLAG_GRADIENTS } from './flagGradients';
import { setWindow } from './testing';
import { installTextScalingLimits, useLargeText } from './textScaling';
import { DS } from './tokens';
import { useWideLayout } from './useWideLayout';

jest.useFakeTimers();

test('measures', () => {
  expect([DS.dividerIndent(), DS.dividerIndent(0), DS.sp(3)]).toEqual([74, 34, 12]);
  expect([30, 400, 1000].map(DS.layout.contentColumnWidth)).toEqual([0, 356, 520]);
});

test('a flag is found by any spelling of its code, and unknown ones are neutral', () => {
  expect(flagGradientForCode(' de ')).toEqual(['#000000', '#DD0000', '#FFCE00']);
  for (const code of ['ZZ', '', 'constructor']) expect(flagGradientForCode(code)).toBe(FLAG_GRADIENTS.XX);
});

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
  const { getByText } = render(
    <>
      <Text>general</Text>
      <Text maxFontSizeMultiplier={undefined}>handed on</Text>
      <Text maxFontSizeMultiplier={1.3}>tight</Text>
    </>,
  );
  expect(getByText('general').props.maxFontSizeMultiplier).toBe(2);
  expect(getByText('handed on').props.maxFontSizeMultiplier).toBe(2);
  expect(getByText('tight').props.maxFontSizeMultiplier).toBe(1.3);
});
