/*
 * Runs the language sheet inside the theme and language providers, on simulated storage. Each test
 * starts from English, waits until the stored language is restored and then checks some of what a
 * choice leads to: the reported language, the stored code, the alert and the call to `onClose`.
 */
import { fireEvent, render, waitFor } from '@testing-library/react-native';
import { Alert } from 'react-native';
import { changeAppLanguage, i18n } from '@/i18n/i18n';
import { LanguageProvider, useLanguage } from '@/i18n/LanguageProvider';
import { simulated } from '@/platform/testing';
import { Text } from '@/platform/text';
import { LanguageSheet } from './LanguageSheet';
import { ThemeProvider } from './theme';

/**
 * Must be the key under which the app stores the language, or the seeded values would not be
 * found.
 */
const KEY = '@settings:language';
const { keyValue } = simulated;

/** What the provider says, as a text to look for. */
function Report() {
  const { language, localeTag, languageReady } = useLanguage();
  return <Text>{`${languageReady ? 'ready' : 'restoring'} ${language} ${localeTag}`}</Text>;
}

/**
 * Waits for `ready`, so that no test presses a row while the language is still being restored. The
 * sheet stays visible even after `onClose`, which is only a mock here.
 */
async function start() {
  const onClose = jest.fn();
  const screen = render(
    <ThemeProvider>
      <LanguageProvider>
        <Report />
        <LanguageSheet visible onClose={onClose} />
      </LanguageProvider>
    </ThemeProvider>,
  );
  await screen.findByText(/^ready/);
  return { ...screen, onClose };
}

const alert = jest.spyOn(Alert, 'alert').mockImplementation(() => undefined);

// The spy and the current language outlive a single test. `mockClear` forgets the calls but keeps
// the empty implementation.
beforeEach(async () => {
  alert.mockClear();
  await changeAppLanguage('en');
});

// The columns are the stored code, the report after the start and the code stored afterwards. `uk`
// starts as Russian and is rewritten to `ru`, whereas `kk` starts as English and stays stored as
// it was.
test.each([
  ['uk', 'ready ru ru-RU', 'ru'],
  ['ro', 'ready ro ro-MD', 'ro'],
  ['kk', 'ready en en-US', 'kk'],
  [undefined, 'ready en en-US', undefined],
])('with %s stored it starts as "%s"', async (stored, report, kept) => {
  if (stored) keyValue.entries.set(KEY, stored);
  const { getByText } = await start();
  expect(getByText(report)).toBeTruthy();
  expect(keyValue.entries.get(KEY)).toBe(kept);
});

test('choosing a language stores it and closes the sheet', async () => {
  const { getByRole, findByText, onClose } = await start();
  fireEvent.press(getByRole('button', { name: /Deutsch/ }));
  await findByText('ready de de-DE');
  // The provider can report the new language before the sheet has closed, so this waits
  // separately.
  await waitFor(() => expect(onClose).toHaveBeenCalledTimes(1));
  expect(keyValue.entries.get(KEY)).toBe('de');
  expect(alert).not.toHaveBeenCalled();
});

test('a language written the other way asks for a restart', async () => {
  const { getByRole, onClose } = await start();
  fireEvent.press(getByRole('button', { name: /العربية/ }));
  await waitFor(() => expect(alert).toHaveBeenCalledTimes(1));
  expect(alert.mock.calls[0]?.[0]).toBe('Restart the app');
  // Needs no waiting, since the sheet closes before it shows the alert.
  expect(onClose).toHaveBeenCalledTimes(1);
});

test('a choice that cannot be stored leaves the sheet open and says so', async () => {
  const { getByRole, findByRole, getByText, onClose } = await start();
  // Set only after the start, because restoring a language may write too and would use up the
  // failure.
  keyValue.controls.failNext('setItem');
  fireEvent.press(getByRole('button', { name: /Français/ }));
  expect(await findByRole('alert')).toHaveTextContent(i18n.t('common.tryLater'));
  expect(onClose).not.toHaveBeenCalled();
  expect(getByText('ready en en-US')).toBeTruthy();
});
