/*
 * Checks that the hook keeps its function between renders and adapts texts to the language. The
 * language is shared by the whole module, so each test sets it first and goes back to English at
 * the end.
 */
import { act, renderHook } from '@testing-library/react-native';
import { changeAppLanguage } from './i18n';
import type { TextKey } from './textKey';
import { useTranslation } from './useTranslation';

test('the translate function stays the same until the language changes', async () => {
  await changeAppLanguage('en');
  const { result, rerender } = renderHook(() => useTranslation());
  const english = result.current.t;
  rerender({});
  expect(result.current.t).toBe(english);
  expect(english('common.close')).toBe('Close');

  // The change notifies the mounted hook, which renders again, hence `act`.
  await act(() => changeAppLanguage('ru'));
  expect(result.current.t).not.toBe(english);
  expect(result.current.t('common.close')).toBe('Закрыть');
  await act(() => changeAppLanguage('en'));
});

// The rows cover the no-break space before the currency sign, an arrow left alone in English, one
// turned in Arabic, and one left alone in an English text that stands in for a missing Arabic one.
test.each<[string, TextKey, string]>([
  ['en', 'checkout.payAmount', 'Pay 1\u00a0₽'],
  ['en', 'common.plansCta', 'Plans →'],
  ['ar', 'common.plansCta', 'الخطط ←'],
  ['ar', 'devices.inviteUse', 'Valid for 15 minutes. On the other phone: Devices → Connect with a code.'],
])('in %s, %s is set as "%s"', async (language, key, text) => {
  await changeAppLanguage(language);
  expect(renderHook(() => useTranslation()).result.current.t(key, { amount: 1 })).toBe(text);
  await changeAppLanguage('en');
});
