/*
 * Drives CRBigToggle through presses, drags and prop changes, then checks what it announces and
 * how often it calls onPress. The tests render through draw, whose mock onPress leaves the props
 * alone, so the toggle changes state when a test calls update and not because it was pressed.
 * Timers are faked, so tests await settle where a timer or a spring has to move on.
 */
import { fireEvent } from '@testing-library/react-native';
import type { ComponentProps } from 'react';
import { layoutDirection } from '@/platform/layoutDirection';
import { CRBigToggle } from './CRBigToggle';
import { recordDrags, renderThemed, settle } from './testing';

jest.useFakeTimers();

type Props = Partial<ComponentProps<typeof CRBigToggle>>;

async function draw(props: Props = {}) {
  const drags = recordDrags();
  const onPress = jest.fn();
  // Later changes win over the starting props but don't add up: each update starts again from what
  // draw was given.
  const toggle = (changes: Props) => <CRBigToggle on={false} onPress={onPress} {...props} {...changes} />;
  const screen = await renderThemed(toggle({}));
  return {
    ...screen,
    ...drags,
    onPress,
    switch: () => screen.getByRole('switch'),
    update: (changes: Props) => screen.rerender(toggle(changes)),
  };
}

test.each<[Props, string, object]>([
  [{}, 'Off', { checked: false, busy: false, disabled: false }],
  [{ on: true }, 'On', { checked: true, busy: false, disabled: false }],
  [{ connecting: true }, 'Connecting…', { checked: false, busy: true, disabled: true }],
  [{ on: true, disconnecting: true }, 'Disconnecting…', { checked: true, busy: true, disabled: true }],
])('%p reads "%s"', async (props, name, state) => {
  const { getByRole, onPress } = await draw(props);
  const toggle = getByRole('switch', { name, ...state });
  fireEvent.press(toggle);
  expect(onPress).toHaveBeenCalledTimes('disabled' in state && state.disabled ? 0 : 1);
});

// At the default width the knob travels 300 - 76 - 16 = 208, and 28% of that is 58.24, so 58 falls
// short and 60 switches. At width 180 the share is 24.64, so the minimum of 28 applies and 29 is
// enough. The last row shows that cancellable frees taps but not swipes.
test.each<[Props, number, number]>([
  [{}, 58, 0],
  [{}, 60, 1],
  [{}, -60, 0],
  [{ on: true }, -60, 1],
  [{ on: true }, 60, 0],
  [{ width: 180 }, 29, 1],
  [{ connecting: true, cancellable: true }, 90, 0],
])('%p swiped by %d switches %d times', async (props, dx, times) => {
  const { drag, onPress } = await draw(props);
  drag({ dx });
  expect(onPress).toHaveBeenCalledTimes(times);
});

test('in a right-to-left layout the other side is the left', async () => {
  jest.spyOn(layoutDirection, 'isRTL').mockReturnValue(true);
  const { drag, onPress } = await draw();
  // Mirrored, 90 counts as -90, which leads away from the "on" side.
  drag({ dx: 90 });
  expect(onPress).not.toHaveBeenCalled();
  drag({ dx: -90 });
  expect(onPress).toHaveBeenCalledTimes(1);
  jest.restoreAllMocks();
});

test('a swipe is not taken as a tap too', async () => {
  const toggle = await draw();
  toggle.drag({ dx: 90 });
  // The zero-delay timer that ends the swipe hasn't run yet, so this press is dropped; the one
  // after settle counts.
  fireEvent.press(toggle.switch());
  expect(toggle.onPress).toHaveBeenCalledTimes(1);
  await settle(1);
  fireEvent.press(toggle.switch());
  expect(toggle.onPress).toHaveBeenCalledTimes(2);
});

test('a connection being set up can be called off when the owner allows it', async () => {
  const toggle = await draw({ connecting: true, busy: true, cancellable: true });
  fireEvent.press(toggle.switch());
  expect(toggle.onPress).toHaveBeenCalledTimes(1);
  // The starting props still hold, so the toggle is now connecting, cancellable and disconnecting
  // at once, and disconnecting locks the taps.
  toggle.update({ disconnecting: true });
  fireEvent.press(toggle.switch());
  expect(toggle.onPress).toHaveBeenCalledTimes(1);
});

test('the spinner comes once the knob has arrived, and goes when the connection is called off', async () => {
  const { queryByRole, update, UNSAFE_queryByType } = await draw();
  const { ActivityIndicator } = jest.requireActual('react-native');
  const spins = () => UNSAFE_queryByType(ActivityIndicator) !== null;
  update({ connecting: true });
  // The spring is still under way here, and the spinner waits for its finish.
  await settle(50);
  expect(spins()).toBe(false);
  await settle(3000);
  expect(spins()).toBe(true);
  update({ connecting: false });
  await settle(50);
  expect(spins()).toBe(false);
  expect(queryByRole('switch', { name: 'Off' })).toBeTruthy();
});
