/*
 * Checks through rendered props how a pressable shows focus and refuses presses. Both tests
 * rerender the same element, so they also cover a control whose props change while it stays
 * mounted.
 */
import { fireEvent, render, screen } from '@testing-library/react-native';
import { StyleSheet } from 'react-native';
import { deviceInfo } from '../deviceInfo';
import { Pressable } from '.';

test('what has the focus shows it; on a TV the preferred control gets it first', () => {
  const onFocus = jest.fn();
  const button = () => screen.getByTestId('button');
  const ring = () => StyleSheet.flatten(button().props.style).outlineWidth;
  const drawn = <Pressable testID="button" preferredFocus onFocus={onFocus} style={{ padding: 4 }} />;
  const { rerender } = render(drawn);
  expect([button().props.hasTVPreferredFocus, ring()]).toEqual([false, undefined]);
  // Differing targets stand for a focus that bubbled up from a child: the listener hears it, but
  // no ring is drawn.
  fireEvent(button(), 'focus', { target: 'field inside', currentTarget: 'button' });
  expect(ring()).toBeUndefined();
  fireEvent(button(), 'focus', { target: 'button', currentTarget: 'button' });
  // The first 2 is the ring's width, the second counts calls, including the one from the inner
  // field.
  expect([ring(), onFocus.mock.calls.length]).toEqual([2, 2]);
  fireEvent(button(), 'blur');
  expect(ring()).toBeUndefined();

  const tv = jest.replaceProperty(deviceInfo, 'isTV', true);
  rerender(<Pressable testID="button" preferredFocus />);
  expect(button().props.hasTVPreferredFocus).toBe(true);
  tv.restore();
});

test('an unavailable control ignores presses and says so, also when it is available again', () => {
  const onPress = jest.fn();
  const { rerender } = render(<Pressable testID="button" unavailable onPress={onPress} />);
  const isCalledDisabled = () => screen.getByTestId('button').props.accessibilityState.disabled;
  fireEvent.press(screen.getByTestId('button'));
  expect(onPress).not.toHaveBeenCalled();
  expect(isCalledDisabled()).toBe(true);
  rerender(<Pressable testID="button" unavailable={false} onPress={onPress} />);
  // `toBe` demands an explicit `false`; an absent state would fail here.
  expect(isCalledDisabled()).toBe(false);
});
