/*
 * Helpers for component tests: they render inside the theme, move fake time, resize the window and
 * play drags without real touches. The helpers that change what is drawn do so inside `act`, so
 * React has applied the updates when they return or resolve.
 */
import { act, render } from '@testing-library/react-native';
import type { ReactElement } from 'react';
import { Dimensions, PanResponder, type PanResponderGestureState } from 'react-native';
import { ThemeProvider } from './theme';

/**
 * Taken before `recordDrags` puts its spy in place. Calling `PanResponder.create` from within the
 * spy would recurse without end.
 */
const createResponder = PanResponder.create;

/** Draws a component inside the theme and waits for what the device answers at once. */
export async function renderThemed(element: ReactElement) {
  const screen = render(element, { wrapper: ThemeProvider });
  await settle();
  return screen;
}

/**
 * Needs Jest's fake timers. With 0 it still runs the timers that are due now and lets pending
 * promises go on.
 */
export function settle(ms = 0) {
  return act(async () => {
    await jest.advanceTimersByTimeAsync(ms);
  });
}

export function setWindow(size: { width?: number; height?: number; fontScale?: number }) {
  const window = { width: 390, height: 844, scale: 2, fontScale: 1, ...size };
  act(() => Dimensions.set({ window, screen: window }));
}

/** The drags that the components drawn from now on recognise, the newest first. */
export function recordDrags() {
  const recognisers: Parameters<typeof PanResponder.create>[0][] = [];
  jest.spyOn(PanResponder, 'create').mockImplementation((config) => {
    // Newest first, so index 0 below is the recogniser created last, not one from an earlier
    // drawing.
    recognisers.unshift(config);
    return createResponder(config);
  });
  const event = {} as never;
  return {
    claims: (gesture: Partial<PanResponderGestureState>) =>
      recognisers[0]?.onMoveShouldSetPanResponder?.(event, gestureOf(gesture)),
    drag(gesture: Partial<PanResponderGestureState>) {
      act(() => {
        // A drag begins with no distance covered. Move and release then both get the full gesture,
        // as one single step.
        recognisers[0]?.onPanResponderGrant?.(event, gestureOf({}));
        recognisers[0]?.onPanResponderMove?.(event, gestureOf(gesture));
        recognisers[0]?.onPanResponderRelease?.(event, gestureOf(gesture));
      });
    },
  };
}

function gestureOf(gesture: Partial<PanResponderGestureState>): PanResponderGestureState {
  return { dx: 0, dy: 0, vx: 0, vy: 0, ...gesture } as PanResponderGestureState;
}
