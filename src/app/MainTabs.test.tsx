/*
 * Draws the real tabs with a home screen that throws, to show that the failure stays within its
 * own tab. The test moves to another tab, comes back after the cause is gone and recovers with the
 * reload button. It seeds the shared query client with an unread ticket, which also checks the
 * label that the last tab gets from it.
 */
import { NavigationContainer } from '@react-navigation/native';
import { QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen } from '@testing-library/react-native';
import * as diagnostics from '@/telemetry/diagnostics';
import type { AuthContextValue } from '@/session/types';
import { queryClient, SUPPORT_TICKETS_QUERY_KEY } from '@/queries/queryClient';
import { AuthContext } from '@/session/useAuth';
import { ThemeProvider } from '@/ui/theme';

jest.useFakeTimers();

/**
 * Jest lifts the mocks above the imports and lets their factories use outer variables only if the
 * names begin with "mock". The value is read at each drawing, so the test can change it later.
 */
let mockIsBroken = true;
jest.mock('@/screens/home/HomeScreen', () => {
  // Required in here because the factory can't refer to the file's imports.
  const { Text } = require('react-native');
  return {
    HomeScreen: () => {
      if (mockIsBroken) throw new Error('no such field');
      return <Text>toggle</Text>;
    },
  };
});

jest.mock('@/screens/settings/SettingsScreen', () => {
  const { Text } = require('react-native');
  return { SettingsScreen: () => <Text>Settings</Text> };
});

test('a tab that fails leaves the others and can be drawn anew', async () => {
  const log = jest.spyOn(console, 'error').mockImplementation(() => undefined);
  jest.spyOn(diagnostics, 'reportError').mockResolvedValue('queued');
  // One ticket with two unread replies: the label below counts the replies, not the tickets.
  queryClient.setQueryData(SUPPORT_TICKETS_QUERY_KEY, [{ id: 1, unreadForUser: 2 }]);
  const { MainTabs } = require('./MainTabs') as typeof import('./MainTabs');
  render(
    <QueryClientProvider client={queryClient}>
      <ThemeProvider>
        <AuthContext.Provider value={{ user: null, subscription: null } as unknown as AuthContextValue}>
          <NavigationContainer>
            <MainTabs />
          </NavigationContainer>
        </AuthContext.Provider>
      </ThemeProvider>
    </QueryClientProvider>,
  );
  screen.getByText('Something went wrong');
  fireEvent.press(screen.getByRole('tab', { name: 'More. Unread support replies: 2' }));
  await screen.findByText('Settings');

  // Clearing the flag doesn't bring the screen back by itself: the tab still shows its fallback,
  // and only the press on the button draws it again.
  mockIsBroken = false;
  fireEvent.press(screen.getByRole('tab', { name: 'Protection' }));
  fireEvent.press(await screen.findByRole('button', { name: 'Reload' }));
  screen.getByText('toggle');
  log.mockRestore();
  // The client is shared by the whole module, so the seeded ticket has to be removed.
  queryClient.clear();
});
