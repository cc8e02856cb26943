/*
 * Tests what the kit's components promise to touch, to screen readers and at large text sizes, by
 * rendering them inside the theme. Queries by role and state double as checks, because getByRole
 * throws when no element matches. Time is faked for the whole file, so tests about delays decide
 * themselves how much of it passes.
 */
import { fireEvent } from '@testing-library/react-native';
import { ActivityIndicator, Text, View } from 'react-native';
import { AccountActionDialog } from './AccountActionDialog';
import { CRButton } from './CRButton';
import { CRFlag } from './CRFlag';
import { CRRow } from './CRRow';
import { CRSwitch } from './CRSwitch';
import { PageFrame } from './PageFrame';
import { renderThemed, settle, setWindow } from './testing';
import { TextFieldInner } from './TextFieldInner';
import { Toast } from './Toast';
import { Waiting } from './Waiting';

jest.useFakeTimers();

test('a button that is loading or disabled says so and takes no press', async () => {
  const onPress = jest.fn();
  const { getByRole, rerender } = await renderThemed(<CRButton title="Pay" onPress={onPress} loading />);
  // Busy and disabled are both announced while loading; the next case is disabled without being
  // busy.
  fireEvent.press(getByRole('button', { name: 'Pay', busy: true, disabled: true }));
  rerender(<CRButton title="Pay" onPress={onPress} disabled />);
  fireEvent.press(getByRole('button', { name: 'Pay', busy: false, disabled: true }));
  expect(onPress).not.toHaveBeenCalled();
  // The same button without either flag proves that the presses above were refused and didn't
  // merely miss.
  rerender(<CRButton title="Pay" onPress={onPress} />);
  fireEvent.press(getByRole('button', { name: 'Pay', disabled: false }));
  expect(onPress).toHaveBeenCalledTimes(1);
});

test('a switch reports the opposite of its value', async () => {
  const onChange = jest.fn();
  const { getByRole, rerender } = await renderThemed(<CRSwitch value onValueChange={onChange} />);
  fireEvent.press(getByRole('switch', { checked: true }));
  expect(onChange).toHaveBeenCalledWith(false);
  // Without a handler the switch can't change anything, so it has to announce itself as disabled.
  rerender(<CRSwitch value />);
  expect(getByRole('switch', { disabled: true })).toBeTruthy();
});

test('a row is a button only when it leads somewhere, and stacks with large text', async () => {
  setWindow({ fontScale: 1 });
  const row = <CRRow icon="globe" label="Language" value="English" />;
  const { queryByRole, getByText, rerender } = await renderThemed(row);
  expect(queryByRole('button')).toBeNull();
  // At normal text size the value is cut after two lines. At a scale of 1.6 the limit is gone, so
  // the whole value can be read.
  expect(getByText('English').props.numberOfLines).toBe(2);

  setWindow({ fontScale: 1.6 });
  rerender(<CRRow icon="globe" label="Language" value="English" onPress={() => undefined} />);
  expect(queryByRole('button')).toBeTruthy();
  expect(getByText('English').props.numberOfLines).toBeUndefined();
});

// A code is trimmed and may be in lower case, and an emoji wins over a code. Unknown codes, codes
// of three letters and no props at all draw no text.
test.each([
  [{ code: ' se ' }, '🇸🇪'],
  [{ code: 'se', emoji: '⚡' }, '⚡'],
  [{ code: 'XX' }, null],
  [{ code: 'eur' }, null],
  [{}, null],
])('the flag of %p', async (props, emoji) => {
  const { UNSAFE_queryByType } = await renderThemed(<CRFlag {...props} />);
  // With no Text in the tree the query gives null, and the optional chain turns that into
  // undefined; `?? null` brings it back to the null of the table.
  expect(UNSAFE_queryByType(Text)?.props.children ?? null).toBe(emoji);
});

test('a page keeps the second of two quick taps from what it shows', async () => {
  const { getByText } = await renderThemed(
    <PageFrame>
      <Text>Pay</Text>
    </PageFrame>,
  );
  // Answering true in the capture phase means that the page takes the touch before its content
  // can.
  const takesTouch = () => fireEvent(getByText('Pay'), 'startShouldSetResponderCapture');
  expect(takesTouch()).toBe(true);
  jest.advanceTimersByTime(300);
  // After 300 ms the page has to let touches through to the button.
  expect(takesTouch()).toBe(false);
  // Sets the clock back by an hour. Time measured as a plain difference would now be negative and
  // look like "too soon", which would lock the page.
  jest.setSystemTime(Date.now() - 3_600_000);
  expect(takesTouch()).toBe(false);
});

test('a toast leaves after its time, and a new message starts it anew', async () => {
  const onHide = jest.fn();
  const { rerender, unmount } = await renderThemed(<Toast message="one" onHide={onHide} />);
  await settle(3000);
  rerender(<Toast message="two" onHide={onHide} />);
  // 6000 ms have passed in all, but only 3000 since the second message. The further 500 bring that
  // to 3500, by when the toast must have gone.
  await settle(3000);
  expect(onHide).not.toHaveBeenCalled();
  await settle(500);
  expect(onHide).toHaveBeenCalledTimes(1);

  rerender(<Toast message="three" onHide={onHide} />);
  // Leaving the screen must cancel the pending time, so the count stays at 1.
  unmount();
  await settle(5000);
  expect(onHide).toHaveBeenCalledTimes(1);
});

test('a screen reader hears of a wrong entry and of what is loading', async () => {
  const field = await renderThemed(<TextFieldInner label="Name" error="This name is taken" />);
  // The system hears of a view's changes; a text doesn't pass the word on.
  expect(field.UNSAFE_getAllByProps({ 'aria-live': 'polite', collapsable: false })[0]!.type).toBe(View);

  const waiting = await renderThemed(<Waiting />);
  expect(waiting.UNSAFE_getByType(ActivityIndicator).props.accessibilityLabel).toBe('Loading...');
});

test('a dialog under way can neither be answered nor left', async () => {
  const handler = jest.fn();
  const { getAllByRole, getByText } = await renderThemed(
    <AccountActionDialog
      visible
      busy
      title="Log out"
      message="You can sign in again."
      action="Leave"
      alternateAction={{ label: 'Save access first', onPress: handler }}
      onClose={handler}
      onConfirm={handler}
    />,
  );
  const buttons = getAllByRole('button');
  // The count makes sure that the loop below presses all three and doesn't pass by finding none.
  expect(buttons).toHaveLength(3);
  for (const button of buttons) fireEvent.press(button);
  // The event travels up from the title to the modal's onRequestClose, which Android's back button
  // also calls.
  fireEvent(getByText('Log out'), 'requestClose');
  expect(handler).not.toHaveBeenCalled();
});
