/*
 * Drives a language change through the hook that screens use, with texts that arrive or fail when
 * the test says so. The mocked loader parks each promise in a map, and the tests settle them in a
 * chosen order. Afterwards the translation instance, the hook and the stored setting must agree.
 */
import { act, renderHook } from '@testing-library/react-native';
import { simulated } from '@/platform/testing';
import { getI18nLanguage } from './i18n';
import { LanguageProvider, useLanguage } from './LanguageProvider';

/** Texts that are on their way, as in a browser. */
const mockFetches = new Map<string, { arrive: () => void; fail: (error: Error) => void }>();
const mockForceRTL = jest.fn();

jest.mock('./locales/tables', () => ({
  ...jest.requireActual('./locales/tables'),
  // English and Russian count as loaded already; another language waits until its test settles the
  // promise.
  loadTable: (code: string) =>
    ['en', 'ru'].includes(code)
      ? undefined
      : new Promise<void>((arrive, fail) => mockFetches.set(code, { arrive, fail })),
}));

jest.mock('@/platform/layoutDirection', () => ({
  layoutDirection: {
    isRTL: () => false,
    allowRTL: () => undefined,
    forceRTL: mockForceRTL,
    localeIdentifier: () => 'en_US',
  },
}));

async function start() {
  const { result } = renderHook(useLanguage, { wrapper: LanguageProvider });
  await act(async () => undefined);
  // Reads the three places afresh at each call, so the same function serves before and after a
  // change.
  const state = () => [
    getI18nLanguage(),
    result.current.language,
    simulated.keyValue.entries.get('@settings:language'),
  ];
  return { choose: result.current.setLanguage, state };
}

test('of two quick choices the second one holds, whichever texts arrive first', async () => {
  const { choose, state } = await start();
  await act(async () => {
    const choices = [choose('ar'), choose('fr')];
    mockFetches.get('fr')?.arrive();
    // French is applied in full before the Arabic texts arrive, so the late choice finds a newer
    // one and resolves to false.
    await choices[1];
    mockFetches.get('ar')?.arrive();
    expect(await Promise.all(choices)).toEqual([false, false]);
  });
  expect(state()).toEqual(['fr', 'fr', 'fr']);
  expect(mockForceRTL).not.toHaveBeenCalled();
  await act(() => choose('en'));
});

test('a language whose texts cannot be loaded changes nothing', async () => {
  const { choose, state } = await start();
  const before = state();
  await act(async () => {
    const choice = choose('ar');
    mockFetches.get('ar')?.fail(new Error('offline'));
    await expect(choice).rejects.toThrow('offline');
  });
  expect(state()).toEqual(before);
  expect(mockForceRTL).not.toHaveBeenCalled();
});
