/*
 * Checks that `KeyboardRoom` works out its room from the keyboard's latest position and the last
 * reported layout, not from its own previous result. One layout is reported, then two keyboard
 * events follow without another layout between them.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { DeviceEventEmitter, Keyboard, StyleSheet, Text } from 'react-native';
import { KeyboardRoom } from '.';

const WINDOW = 800;

test('a keyboard that grows twice in quick succession moves what is above it once', async () => {
  jest.spyOn(Keyboard, 'isVisible').mockReturnValue(true);
  render(
    <KeyboardRoom>
      <Text>field</Text>
    </KeyboardRoom>,
  );
  const room = () => screen.getByText('field').parent!.parent!;
  const height = () => {
    // Covers both ways of making room, a smaller `height` or a `paddingBottom`: with padding
    // alone, 800 - 300 gives 500.
    const { height = WINDOW, paddingBottom = 0 } = StyleSheet.flatten(room().props.style);
    return Number(height) - Number(paddingBottom);
  };
  const layOut = (frame: number) => {
    const nativeEvent = { layout: { x: 0, y: 0, width: 390, height: frame } };
    return act(async () => void fireEvent(room(), 'layout', { persist() {}, nativeEvent }));
  };
  const growTo = (keyboard: number) => {
    const endCoordinates = { screenY: WINDOW - keyboard };
    return act(async () => void DeviceEventEmitter.emit('keyboardDidShow', { endCoordinates }));
  };

  await layOut(WINDOW);
  await growTo(300);
  expect(height()).toBe(500);
  // The system hasn't reported the new layout yet.
  await growTo(340);
  expect(height()).toBe(460);
});
