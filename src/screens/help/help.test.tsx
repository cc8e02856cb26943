/*
 * Renders the help and about screens with a test account and presses their buttons by accessible
 * name, then checks what is on screen or which link the simulated platform was asked to open. The
 * year in the footer is tested directly through withYear, without a screen.
 */
import { screen, userEvent } from '@testing-library/react-native';
import { CONTACT_EMAIL } from '@/core/config';
import { simulated } from '@/platform/testing';
import { account, renderScreen } from '../testScreen';
import { AboutScreen, withYear } from './AboutScreen';
import { HelpScreen } from './HelpScreen';

const user = userEvent.setup();

test('one answer is open at a time', async () => {
  await renderScreen('Help', HelpScreen, account());
  const third = screen.getByRole('button', { name: 'The connection is slow' });
  const fifth = screen.getByRole('button', { name: 'Refunds and cancellation' });
  await user.press(third);
  screen.getByText('Try another location or another network.');
  await user.press(fifth);
  expect(third).toBeCollapsed();
  expect(fifth).toBeExpanded();
  expect(screen.queryByText('Try another location or another network.')).toBeNull();
  // Pressing the open question again closes it, so having no answer open is a valid state too.
  await user.press(fifth);
  expect(fifth).toBeCollapsed();
});

test('an address opens only where an application takes it', async () => {
  await renderScreen('Trust', AboutScreen, account());
  await user.press(screen.getByRole('button', { name: /^Email/ }));
  expect(simulated.world.openedLinks).toEqual([`mailto:${CONTACT_EMAIL}`]);
});

// The year changes in the row where it follows the © sign: 2025 becomes 2027. The last row has no
// such sign and keeps its 2025.
test.each([
  ['© 2025 Corvath. All rights reserved.', 2027, '© 2027 Corvath. All rights reserved.'],
  ['© 2025 Corvath', 2025, '© 2025 Corvath'],
  ['Corvath, 2025', 2027, 'Corvath, 2025'],
])('the footer %j in %d', (text, year, shown) => {
  expect(withYear(text, year)).toBe(shown);
});
