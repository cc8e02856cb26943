/*
 * Checks the fallbacks of a shown name and which names count as made from a device. An empty name
 * falls through to the Telegram id, and a user with neither is shown by the account id.
 */
import { getDeviceBrandName, getUserDisplayName, isDeviceDerivedName } from './userName';

const ID = { id: 42 };

test.each([
  [null, 'Гость'],
  [{ ...ID, name: 'Ann', telegramId: '7' }, 'Ann'],
  [{ ...ID, name: '', telegramId: '7' }, '7'],
  [ID, 'user42'],
])('%j is shown as "%s"', (user, name) => {
  expect(getUserDisplayName(user)).toBe(name);
});

// "Pixelated" fails because the whole first word is compared, not its beginning. An email rules
// out a derived name, yet the first word is still returned.
test.each([
  [{ ...ID, name: 'Samsung Galaxy S24' }, true, 'Samsung'],
  [{ ...ID, name: '  nothing ' }, true, 'nothing'],
  [{ ...ID, name: 'Pixelated' }, false, 'Pixelated'],
  [{ ...ID, name: 'Google Pixel 9', email: 'ann@example.org' }, false, 'Google'],
  [ID, false, ''],
  [null, false, ''],
])('%j comes from a device: %p', (user, isDerived, brand) => {
  expect(isDeviceDerivedName(user)).toBe(isDerived);
  expect(getDeviceBrandName(user)).toBe(brand);
});
