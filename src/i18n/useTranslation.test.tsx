import { act, renderHook } from '@testing-library/react-native';
import { changeAppLanguage } from './i18n';
import { useTranslation } from './useTranslation';

test('the translate function stays the same until the language changes', async () => {
  await changeAppLanguage('en');
  const { result, rerender } = renderHook(() => useTranslation());
  const english = result.current.t;
  rerender({});
  expect(result.current.t).toBe(english);
  expect(english('common.close')).toBe('Close');

  await act(() => changeAppLanguage('ru'));
  expect(result.current.t).not.toBe(english);
  expect(result.current.t('common.close')).toBe('Закрыть');
  await act(() => changeAppLanguage('en'));
});
