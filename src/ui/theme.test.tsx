/*
 * Tests how the theme provider combines the stored preference, the system's colour scheme and the
 * user's choice. The simulated platform stands in for storage and system, so a test can set an
 * entry before the start or change the scheme while the provider is mounted.
 */
import { act, render, renderHook, waitFor } from '@testing-library/react-native';
import { appearance } from '@/platform/appearance';
import { simulated } from '@/platform/testing';
import { DarkTheme, LightTheme, ThemeProvider, useTheme } from './theme';

const KEY = '@corvath:theme';
const { world, keyValue } = simulated;

function setSystem(colorScheme: 'light' | 'dark') {
  act(() => world.appearance.set((settings) => ({ ...settings, colorScheme })));
}

async function start() {
  const { result, unmount } = renderHook(useTheme, { wrapper: ThemeProvider });
  // Lets the read of the stored preference finish within `act`. Until then the provider shows the
  // system's scheme.
  await act(async () => undefined);
  // A function, since `result.current` is replaced with every drawing and a copied value would go
  // stale.
  return { theme: () => result.current, unmount };
}

// Only the exact words `light` and `dark` count. `System` with a capital is unknown and falls back
// to `system`, just as a missing entry does.
test.each([
  ['light', 'dark', 'light', LightTheme],
  ['dark', 'light', 'dark', DarkTheme],
  ['System', 'dark', 'system', DarkTheme],
  [undefined, 'light', 'system', LightTheme],
] as const)('stored %s on a %s system shows %s', async (stored, system, preference, theme) => {
  if (stored) keyValue.entries.set(KEY, stored);
  setSystem(system);
  const { theme: current } = await start();
  await waitFor(() => expect(current().themePreference).toBe(preference));
  expect(current().theme).toBe(theme);
});

test('an explicit choice stays when the system changes, "system" follows it', async () => {
  setSystem('light');
  const { theme } = await start();
  setSystem('dark');
  expect(theme().isDark).toBe(true);

  // Toggling goes by what is shown, not by the preference: `system` on a dark device becomes
  // `light`.
  act(() => theme().toggleTheme());
  expect(theme().themePreference).toBe('light');
  setSystem('light');
  setSystem('dark');
  expect(theme().isDark).toBe(false);
  // Alerts are drawn by the system.
  expect(appearance.colorScheme()).toBe('light');

  act(() => theme().setThemePreference('system'));
  expect(theme().isDark).toBe(true);
  await waitFor(() => expect(keyValue.entries.get(KEY)).toBe('system'));
});

test('a theme chosen before the stored one has been read wins', async () => {
  keyValue.entries.set(KEY, 'dark');
  jest.useFakeTimers();
  // The read answers after 30 ms, when `light` has already been chosen. The provider must then
  // drop the stored `dark`.
  keyValue.controls.delayNext('getItem', 30);
  const { theme } = await start();
  act(() => theme().setThemePreference('light'));
  await act(() => jest.advanceTimersByTimeAsync(30));
  expect(theme().themePreference).toBe('light');
  jest.useRealTimers();
});

test('both themes have the same keys, and a component outside of a provider is told so', () => {
  // Compares the order of the keys too, as `Object.keys` gives arrays.
  expect(Object.keys(DarkTheme)).toEqual(Object.keys(LightTheme));
  // React logs an error thrown while rendering, which would clutter the output of a passing test.
  jest.spyOn(console, 'error').mockImplementation(() => undefined);
  expect(() => renderHook(useTheme)).toThrow('useTheme must be used within a ThemeProvider');
});

test('the screens keep the writing direction in which they were started', async () => {
  const { toJSON } = render(<ThemeProvider>Home</ThemeProvider>);
  await act(async () => undefined);
  expect(toJSON()).toMatchObject({ props: { style: { direction: 'ltr' } } });
});
