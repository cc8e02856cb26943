import { createInstance, type i18n as I18next } from 'i18next';
import { layoutDirection } from '@/platform/layoutDirection';
import {
  HIDDEN_UNTIL_TRANSLATED,
  isAppLanguage,
  LANGUAGE_CODES,
  localeTagForLanguage,
  resolveAppLanguage,
  type AppLanguage,
} from './languages';
import { applyLayoutDirection } from './layoutDirection';
import { areTablesAtHand, loadTable, tableOf } from './locales/tables';
import { pluralRule } from './pluralRules';
import type { TextKey } from './textKey';

/** All texts. A table is read when one of its texts is asked for: until then a language costs nothing. */
export const i18nResources = Object.fromEntries(
  LANGUAGE_CODES.map((code) => [
    code,
    {
      get translation() {
        return tableOf(code) ?? {};
      },
    },
  ]),
);

/** `count` chooses the plural form. */
type TextParams = Record<string, unknown> & { count?: number };

interface Translator extends Omit<I18next, 't'> {
  t: (key: TextKey, params?: TextParams) => string;
}

/** The one translation instance: screens use `useTranslation`, everything else this. */
export const i18n: Translator = createI18n();

/** Whether there is such a text, for names made from the service's codes: it may send new ones. */
export function isTextKey(key: string): key is TextKey {
  return typeof i18n.getResource('en', 'translation', key) === 'string';
}

/** The language of the device, as far as the interface can be shown in it. */
export function detectDeviceLanguage(): AppLanguage {
  const locale =
    attempt(() => layoutDirection.localeIdentifier()) ||
    attempt(() => new Intl.DateTimeFormat().resolvedOptions().locale);
  return resolveAppLanguage(locale);
}

/**
 * Resolves to true when the writing direction changes, which takes a restart. Fails, and changes nothing, when the
 * texts can't be loaded. If another language is chosen before they arrive, only that one counts.
 */
export async function changeAppLanguage(code: string): Promise<boolean> {
  const change = {};
  latestChange = change;
  await Promise.all(i18n.services.languageUtils.toResolveHierarchy(code).map(loadTable));
  if (latestChange !== change) return false;
  const needsRestart = applyLayoutDirection(code);
  await i18n.changeLanguage(code);
  return needsRestart;
}

let latestChange: object;

export function getI18nLanguage(): AppLanguage {
  const base = i18n.language?.split('-', 1)[0];
  return isAppLanguage(base) ? base : 'en';
}

export function getI18nLocaleTag(): string {
  return localeTagForLanguage(getI18nLanguage());
}

function createI18n() {
  const instance = createInstance({
    resources: i18nResources,
    lng: areTablesAtHand ? detectDeviceLanguage() : 'en',
    fallbackLng: {
      default: ['en'],
      ...Object.fromEntries(HIDDEN_UNTIL_TRANSLATED.map((code) => [code, ['ru', 'en']])),
    },
    // A missing key is shown whole, even if it holds a colon.
    nsSeparator: false,
    returnNull: false,
    interpolation: { escapeValue: false },
    // Texts are needed before the first screen is drawn.
    initAsync: false,
  });
  void instance.init();
  // The library would ask `Intl.PluralRules`, which the device doesn't have.
  instance.services.pluralResolver.getRule = (code: string) => {
    const rule = pluralRule(code);
    return {
      select: rule.select,
      resolvedOptions: () => ({ pluralCategories: [...rule.categories] }),
    };
  };
  return instance;
}

function attempt(read: () => string): string {
  try {
    return read();
  } catch {
    return '';
  }
}
