/*
 * Checks how typed text becomes a one-time code, in the plain functions and in the two components
 * that show such a code. The components differ on purpose: the code input reports every change,
 * the digit row only those that alter its digits. Both hold Enter back until the code is whole.
 * The inputs get a fixed `value` and mocked handlers, so each event is judged against the same
 * starting code.
 */
import { fireEvent } from '@testing-library/react-native';
import { TextInput } from 'react-native';
import { CRCodeInput } from './CRCodeInput';
import { editedCode, normalizeCodeInput } from './codeInput';
import { OtpDigitRowInner } from './OtpDigitRowInner';
import { renderThemed, settle } from './testing';

// The digit row focuses itself through a timer, which must not depend on real time here.
jest.useFakeTimers();

// Only 0 to 9 count, so Arabic digits are dropped. The length of -1 guards the lower bound of 0: a
// bare `slice(0, -1)` would give "12".
test.each([
  ['12-34 5a6789', 6, '123456'],
  ['١٢٣4', 6, '4'],
  ['123', 0, ''],
  ['123', -1, ''],
])('%s cut to %d is "%s"', (text, length, digits) => {
  expect(normalizeCodeInput(text, length)).toBe(digits);
});

test('the code input reports every change as digits', async () => {
  const onChange = jest.fn();
  const { getByLabelText } = await renderThemed(
    <CRCodeInput value="12x" onChangeText={onChange} onSubmit={jest.fn()} />,
  );
  const input = getByLabelText('Verification code');
  expect(input.props.value).toBe('12');
  expect(input.props.accessibilityValue).toEqual({ text: '2 of 6 entered' });
  // The first text holds eight digits and is cut to six. The second comes down to "12", which is
  // already the value, and is reported all the same.
  for (const text of ['your code 98-76 54 32', '12a']) fireEvent.changeText(input, text);
  expect(onChange.mock.calls).toEqual([['987654'], ['12']]);
});

// The same expectations run against both components; `draw` hides that their change handlers have
// different names.
test.each([
  [
    'code input',
    (value: string, onSubmit: () => void) => (
      <CRCodeInput value={value} onChangeText={jest.fn()} onSubmit={onSubmit} />
    ),
  ],
  [
    'digit row',
    (value: string, onSubmit: () => void) => (
      <OtpDigitRowInner value={value} onChange={jest.fn()} onSubmit={onSubmit} />
    ),
  ],
])('Enter in the %s sends a whole code only', async (_, draw) => {
  const onSubmit = jest.fn();
  // The input is found by its type, because in the digit row the button around it has the same
  // label.
  const { UNSAFE_getByType, rerender } = await renderThemed(draw('12345', onSubmit));
  fireEvent(UNSAFE_getByType(TextInput), 'submitEditing');
  expect(onSubmit).not.toHaveBeenCalled();
  // The sixth digit comes in through the props, so this also shows that the handler follows a new
  // value.
  rerender(draw('123456', onSubmit));
  fireEvent(UNSAFE_getByType(TextInput), 'submitEditing');
  expect(onSubmit).toHaveBeenCalledTimes(1);
});

test('the digit row reports real changes only', async () => {
  const onChange = jest.fn();
  const { UNSAFE_getByType, getByRole } = await renderThemed(
    <OtpDigitRowInner value="123456" onChange={onChange} autoFocus />,
  );
  const row = getByRole('button', { name: 'Verification code' });
  expect(row.props.accessibilityValue).toMatchObject({ text: '6 of 6 entered' });
  const input = UNSAFE_getByType(TextInput);
  // The first two texts come down to "123456" again and stay silent; only the deleted digit is a
  // change.
  for (const text of ['123456x', '1234567', '12345']) fireEvent.changeText(input, text);
  expect(onChange.mock.calls).toEqual([['12345']]);
  // Longer than the 180 ms that the automatic focus waits.
  await settle(200);
});

// A whole code gives way to what is typed after it. In "1141111" the first digit that differs from
// the old code is the 4 at index 2, so it alone begins the new code; "11111142" starts with the
// old code and leaves "42". Deleting, or pasting six new digits, doesn't exceed the length and is
// taken as it stands.
test.each([
  ['42424', '424242', '424242'],
  ['111111', '1111114', '4'],
  ['111111', '1141111', '4'],
  ['111111', '11111142', '42'],
  ['111111', '11111', '11111'],
  ['111111', '424242', '424242'],
])('%s that becomes %s is %s', (before, text, code) => expect(editedCode(before, text, 6)).toBe(code));
