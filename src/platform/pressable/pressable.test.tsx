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
  fireEvent(button(), 'focus');
  expect([ring(), onFocus.mock.calls.length]).toEqual([2, 1]);
  fireEvent(button(), 'blur');
  expect(ring()).toBeUndefined();

  const tv = jest.replaceProperty(deviceInfo, 'isTV', true);
  rerender(<Pressable testID="button" preferredFocus />);
  expect(button().props.hasTVPreferredFocus).toBe(true);
  tv.restore();
});

test('an unavailable control ignores presses and says so', () => {
  const onPress = jest.fn();
  render(<Pressable testID="button" unavailable onPress={onPress} />);
  fireEvent.press(screen.getByTestId('button'));
  expect(onPress).not.toHaveBeenCalled();
  expect(screen.getByTestId('button')).toBeDisabled();
});
