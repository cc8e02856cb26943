/*
 * Renders the modal and checks who may close it, when it reports having closed, and what stays
 * mounted. The modal never hides itself on request: it calls `onClose`, here a mock that changes
 * nothing, so a test closes it by rendering again with `visible` false. The last test puts it
 * inside real navigation to see what happens when its screen is covered.
 */
import { createNavigationContainerRef, NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, fireEvent } from '@testing-library/react-native';
import { useEffect } from 'react';
import { simulated } from '@/platform/testing';
import { CRText } from './CRText';
import { AdaptiveModal, type AdaptiveModalProps } from './AdaptiveModal';
import { recordDrags, renderThemed, settle } from './testing';

jest.useFakeTimers();

/**
 * `update` renders the same element again with changes laid over the first props, so the modal
 * keeps its state. Changes don't add up: each call starts from the first props.
 */
async function open(props: Partial<AdaptiveModalProps> = {}) {
  const onClose = jest.fn();
  const onClosed = jest.fn();
  const modal = (changes: Partial<AdaptiveModalProps>) => (
    <AdaptiveModal visible onClose={onClose} onClosed={onClosed} {...props} {...changes}>
      <CRText>content</CRText>
    </AdaptiveModal>
  );
  const screen = await renderThemed(modal({}));
  return { ...screen, onClose, onClosed, update: (changes: object) => screen.rerender(modal(changes)) };
}

test('every way of closing asks the owner, who closes it', async () => {
  // Only a sheet has the header with the close button, so the other variant would lack one of the
  // four ways.
  const { getByTestId, getByRole, getByText, onClose } = await open({ variant: 'sheet' });
  fireEvent(getByTestId('modal-outside'), 'responderRelease');
  fireEvent.press(getByRole('button', { name: 'Close' }));
  fireEvent(getByTestId('modal-surface'), 'accessibilityEscape');
  // The event is fired on the text and climbs to the nearest parent that handles it, the modal
  // window.
  fireEvent(getByText('content'), 'requestClose');
  expect(onClose).toHaveBeenCalledTimes(4);
  expect(getByText('content')).toBeTruthy();
});

test('one that must not be closed offers no way and takes none', async () => {
  const drags = recordDrags();
  const { queryByTestId, queryByRole, getByText, getByTestId, onClose } = await open({
    variant: 'sheet',
    dismissible: false,
  });
  expect(queryByTestId('modal-outside')).toBeNull();
  expect(queryByRole('button')).toBeNull();
  // A pull of 40 is far enough to be claimed as a drag, so only `dismissible` can be what refuses
  // it.
  expect(drags.claims({ dy: 40 })).toBe(false);
  fireEvent(getByText('content'), 'requestClose');
  fireEvent(getByTestId('modal-surface'), 'accessibilityEscape');
  expect(onClose).not.toHaveBeenCalled();
});

// The rows sit on both sides of the thresholds: more than 55 closes at any speed, while more than
// 22 needs a speed above 0.7. So 30 closes at 0.8 and not at 0.5, and an upward drag doesn't
// close.
test.each([
  [{ dy: 56 }, 1],
  [{ dy: 55 }, 0],
  [{ dy: 30, vy: 0.8 }, 1],
  [{ dy: 30, vy: 0.5 }, 0],
  [{ dy: -80, vy: -2 }, 0],
])('a sheet dragged by %p closes %d times, with and without motion', async (gesture, times) => {
  for (const reduceMotion of [false, true]) {
    // With reduced motion the sheet doesn't follow the finger, but the release is judged in the
    // same way.
    act(() => simulated.world.appearance.set((settings) => ({ ...settings, reduceMotion })));
    const drags = recordDrags();
    const { onClose } = await open({ variant: 'sheet' });
    drags.drag(gesture);
    expect(onClose).toHaveBeenCalledTimes(times);
  }
});

test('reports once after each close, and not when it is shown again at once', async () => {
  const { update, onClosed } = await open();
  update({ visible: false });
  // Showing it again raises the count of changes, so the report still pending from the close finds
  // a newer number and drops itself.
  update({ visible: true });
  await settle(500);
  expect(onClosed).not.toHaveBeenCalled();

  update({ visible: false });
  // The report waits for a frame and for running interactions, so it can't come during the update
  // itself.
  expect(onClosed).not.toHaveBeenCalled();
  await settle(100);
  expect(onClosed).toHaveBeenCalledTimes(1);
});

test('keeps what it shows when it begins to make room for a keyboard', async () => {
  const onMount = jest.fn();
  function Question() {
    useEffect(() => onMount(), []);
    return null;
  }
  const { update } = await open({ footer: <Question /> });
  update({ keyboardAware: true });
  // A second mount would mean that the tree was rebuilt around the content, which would lose
  // whatever state it held.
  expect(onMount).toHaveBeenCalledTimes(1);
});

test('one that was never open reports nothing', async () => {
  const { onClosed, queryByText } = await open({ visible: false });
  await settle(500);
  expect(queryByText('content')).toBeNull();
  expect(onClosed).not.toHaveBeenCalled();
});

test('closes when another screen comes over its own; one that is busy waits for the way back', async () => {
  const Stack = createNativeStackNavigator();
  const navigation = createNavigationContainerRef<Record<string, undefined>>();
  const onClose = jest.fn();
  const pages = (props: Partial<AdaptiveModalProps>) => (
    <NavigationContainer ref={navigation}>
      <Stack.Navigator>
        <Stack.Screen name="Page">
          {() => (
            <AdaptiveModal visible onClose={onClose} {...props}>
              <CRText>question</CRText>
            </AdaptiveModal>
          )}
        </Stack.Screen>
        <Stack.Screen name="Next">{() => null}</Stack.Screen>
      </Stack.Navigator>
    </NavigationContainer>
  );
  const { rerender, queryByText } = await renderThemed(pages({ dismissible: false }));
  act(() => navigation.navigate('Next'));
  // The window is hidden although its owner still has `visible` set, and the owner isn't asked
  // because it can't be closed now.
  expect([queryByText('question'), onClose.mock.calls.length]).toEqual([null, 0]);
  act(() => navigation.goBack());
  expect(queryByText('question')).toBeTruthy();

  rerender(pages({}));
  act(() => navigation.navigate('Next'));
  // Now that it may be closed, the owner is asked once.
  expect([queryByText('question'), onClose.mock.calls.length]).toEqual([null, 1]);
});
