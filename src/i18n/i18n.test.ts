/*
 * Exercises the translation instance as the app configures it: the starting language, plural
 * forms, parameters, missing keys and fallbacks. The tests share that one instance, so each ends
 * by going back to English. The device's locale comes from a mock that a test can replace.
 */
import {
  changeAppLanguage,
  detectDeviceLanguage,
  getI18nLanguage,
  getI18nLocaleTag,
  i18n,
  isTextKey,
} from './i18n';

/**
 * Unset until the first test assigns it; a locale asked for before that is en_US.
 */
let mockLocale: () => string;

jest.mock('@/platform/layoutDirection', () => ({
  layoutDirection: {
    isRTL: () => false,
    allowRTL: () => undefined,
    forceRTL: () => undefined,
    localeIdentifier: () => mockLocale?.() ?? 'en_US',
  },
}));

afterEach(() => changeAppLanguage('en'));

test('starts in the language of the device', () => {
  mockLocale = () => 'kk_KZ';
  // Kazakh is not offered yet, and its speakers get Russian.
  expect(detectDeviceLanguage()).toBe('ru');
  mockLocale = () => {
    throw new Error('no constants');
  };
  // With the device's own locale unreadable, the one from `Intl` decides: pt-BR gives pt.
  jest
    .spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions')
    .mockReturnValueOnce({ locale: 'pt-BR' } as Intl.ResolvedDateTimeFormatOptions);
  expect(detectDeviceLanguage()).toBe('pt');
});

test('chooses plural forms on an engine without plural rules', async () => {
  const { PluralRules } = Intl;
  // It has to stay configurable, or the `finally` block could not put the real one back.
  Object.defineProperty(Intl, 'PluralRules', { configurable: true, value: undefined });
  try {
    const devices = (count: number) => i18n.t('plans.devicesFull', { count });
    expect([1, 5].map(devices)).toEqual(['1 device', '5 devices']);
    await changeAppLanguage('ru');
    // Russian goes by the last digits: 21 takes the form of 1 and 22 that of 2, but 11 takes the
    // form of 5.
    expect([1, 2, 5, 11, 21, 22].map(devices)).toEqual([
      '1 устройство',
      '2 устройства',
      '5 устройств',
      '11 устройств',
      '21 устройство',
      '22 устройства',
    ]);
    expect(i18n.t('common.day', { count: 1.5 })).toBe('дня');
  } finally {
    Object.defineProperty(Intl, 'PluralRules', { configurable: true, value: PluralRules });
  }
});

test('Arabic has a form of its own for none, two, a few and many', async () => {
  await changeAppLanguage('ar');
  const forms = ['zero', 'one', 'two', 'few', 'many', 'other'].map((form) =>
    i18n.getResource('ar', 'translation', `common.day_${form}`),
  );
  // The counts stand in the order of the forms: 3 is "few", 11 is "many" and 100 is "other".
  expect([0, 1, 2, 3, 11, 100].map((count) => i18n.t('common.day', { count }))).toEqual(forms);
});

test('shows parameters unchanged and texts that are empty on purpose', () => {
  // A name is neither escaped as HTML nor searched for nested texts.
  expect(i18n.t('home.greeting', { name: '<Tom & $t(common.ok)>' })).toBe('Hi, <Tom & $t(common.ok)>');
  expect(i18n.t('deviceManage.unlinkRebind')).toBe('');
});

// The colon must not split the key into a namespace and a name.
test('shows a missing text, which the compiler refuses, as its whole key', () => {
  // @ts-expect-error There is no such text.
  expect(i18n.t('incidents.status.late: 5 min')).toBe('incidents.status.late: 5 min');
});

test('knows which codes of the service have a text', () => {
  // "constructor" is a name that plain objects inherit, and it must not pass for a text.
  const codes = ['gift_not_paid', 'new_code', 'constructor', ''];
  expect(codes.filter((code) => isTextKey(`gifts.errors.${code}`))).toEqual(['gift_not_paid']);
});

test('falls back along the chain of a language', async () => {
  await changeAppLanguage('fr');
  expect(i18n.languages).toEqual(['fr', 'en']);
  expect(i18n.t('settings.restartForDirectionTitle')).toBe('Restart the app');
  expect([getI18nLanguage(), getI18nLocaleTag()]).toEqual(['fr', 'fr-FR']);
  // A hidden language asks Russian before English.
  expect(i18n.t('common.back', { lng: 'be' })).toBe('Назад');
});
