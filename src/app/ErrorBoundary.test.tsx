/*
 * Takes the boundary through a failure, a reload that fails again and a reload that succeeds, with
 * a screen that throws for as long as a flag is set or a null answer is stored. Each failed
 * drawing must add one report, and the last step passes only if the query cache is emptied before
 * the screen is drawn anew.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react-native';
import { Text } from 'react-native';
import { bootSplash } from '@/platform/bootSplash';
import { queryClient } from '@/queries/queryClient';
import * as diagnostics from '@/telemetry/diagnostics';
import { ThemeProvider } from '@/ui/theme';
import { ErrorBoundary } from './ErrorBoundary';

const KEY = ['answer'];
let isBroken = true;

function Screen() {
  if (isBroken || queryClient.getQueryData(KEY) === null) {
    const error = new TypeError('no such field');
    // Forty lines go in and 25 are expected in the report, which shows that the stack is cut.
    error.stack = Array.from({ length: 40 }, (_, line) => `line ${line}`).join('\n');
    throw error;
  }
  return <Text>fine</Text>;
}

beforeEach(() => jest.useFakeTimers());
afterEach(() => jest.useRealTimers());

test('a broken screen is reported, and drawn anew without the stored answers when the user asks for it', async () => {
  jest.spyOn(console, 'error').mockImplementation(() => undefined);
  const hideSplash = jest.spyOn(bootSplash, 'hide').mockResolvedValue();
  const report = jest.spyOn(diagnostics, 'reportError').mockResolvedValue('queued');
  render(
    <ThemeProvider>
      <ErrorBoundary>
        <Screen />
      </ErrorBoundary>
    </ThemeProvider>,
  );
  screen.getByText('Something went wrong');
  await waitFor(() => expect(hideSplash).toHaveBeenCalled());
  await waitFor(() => expect(report).toHaveBeenCalledTimes(1));
  const [code, message, context] = report.mock.calls[0]!;
  expect([code, message]).toEqual(['JS_RENDER_ERROR', 'TypeError: no such field']);
  expect(String(context?.stack).split('\n')).toHaveLength(25);

  fireEvent.press(screen.getByRole('button', { name: 'Reload' }));
  // The flag is still set here, so the first reload throws again and is reported a second time.
  await waitFor(() => expect(report).toHaveBeenCalledTimes(2));
  isBroken = false;
  // With the flag cleared, this null alone would still make the screen throw. Once the cache is
  // wiped the lookup gives undefined, which passes the strict comparison.
  queryClient.setQueryData(KEY, null);
  fireEvent.press(screen.getByRole('button', { name: 'Reload' }));
  screen.getByText('fine');
  jest.restoreAllMocks();
});
