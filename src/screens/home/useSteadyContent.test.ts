/*
 * Calls the hook's layout handler by hand under fake timers and follows its flag through a first
 * height, a repeat, a change and the wait.
 */
import { act, renderHook } from '@testing-library/react-native';
import type { LayoutChangeEvent } from 'react-native';
import { useSteadyContent } from './useSteadyContent';

beforeEach(() => jest.useFakeTimers());
afterEach(() => jest.useRealTimers());

test('a page takes no press for a moment after its content has moved', () => {
  const { result } = renderHook(useSteadyContent);
  const layOut = (height: number) =>
    act(() => result.current.onTopLayout({ nativeEvent: { layout: { height } } } as LayoutChangeEvent));
  // The first height is only the baseline, and an equal one is no move.
  layOut(80);
  layOut(80);
  expect(result.current.isMoving).toBe(false);
  layOut(240);
  expect(result.current.isMoving).toBe(true);
  act(() => jest.advanceTimersByTime(500));
  expect(result.current.isMoving).toBe(false);
});
