/*
 * Holds the registry of languages and derives the rest from it: the code types, the lists for
 * pickers and the locale tags. Hidden languages stay in the registry and keep their tags, but are
 * left out of the options and of the type of languages that can be shown. A locale name from
 * outside goes through `resolveAppLanguage`, which always ends in a language on offer. The other
 * lookups expect a bare lower-case code and compare it exactly.
 */
import { APP_STORAGE_KEYS } from '@/core/storageKeys';

/** Every language the interface knows, in the order in which pickers offer them. */
const REGISTRY = [
  { code: 'ru', label: 'Russian', nativeLabel: 'Русский', flag: '🇷🇺', localeTag: 'ru-RU' },
  { code: 'en', label: 'English', nativeLabel: 'English', flag: '🇬🇧', localeTag: 'en-US' },
  { code: 'be', label: 'Belarusian', nativeLabel: 'Беларуская', flag: '🇧🇾', localeTag: 'be-BY' },
  { code: 'kk', label: 'Kazakh', nativeLabel: 'Қазақша', flag: '🇰🇿', localeTag: 'kk-KZ' },
  { code: 'uz', label: 'Uzbek', nativeLabel: 'Oʻzbekcha', flag: '🇺🇿', localeTag: 'uz-UZ' },
  { code: 'hy', label: 'Armenian', nativeLabel: 'Հայերեն', flag: '🇦🇲', localeTag: 'hy-AM' },
  { code: 'az', label: 'Azerbaijani', nativeLabel: 'Azərbaycan', flag: '🇦🇿', localeTag: 'az-AZ' },
  { code: 'ka', label: 'Georgian', nativeLabel: 'ქართული', flag: '🇬🇪', localeTag: 'ka-GE' },
  { code: 'ky', label: 'Kyrgyz', nativeLabel: 'Кыргызча', flag: '🇰🇬', localeTag: 'ky-KG' },
  { code: 'tg', label: 'Tajik', nativeLabel: 'Тоҷикӣ', flag: '🇹🇯', localeTag: 'tg-TJ' },
  { code: 'ro', label: 'Romanian', nativeLabel: 'Română', flag: '🇷🇴', localeTag: 'ro-MD' },
  { code: 'es', label: 'Spanish', nativeLabel: 'Español', flag: '🇪🇸', localeTag: 'es-ES' },
  { code: 'fr', label: 'French', nativeLabel: 'Français', flag: '🇫🇷', localeTag: 'fr-FR' },
  { code: 'de', label: 'German', nativeLabel: 'Deutsch', flag: '🇩🇪', localeTag: 'de-DE' },
  { code: 'pt', label: 'Portuguese', nativeLabel: 'Português', flag: '🇵🇹', localeTag: 'pt-PT' },
  { code: 'it', label: 'Italian', nativeLabel: 'Italiano', flag: '🇮🇹', localeTag: 'it-IT' },
  { code: 'tr', label: 'Turkish', nativeLabel: 'Türkçe', flag: '🇹🇷', localeTag: 'tr-TR' },
  {
    code: 'id',
    label: 'Indonesian',
    nativeLabel: 'Bahasa Indonesia',
    flag: '🇮🇩',
    localeTag: 'id-ID',
  },
  { code: 'vi', label: 'Vietnamese', nativeLabel: 'Tiếng Việt', flag: '🇻🇳', localeTag: 'vi-VN' },
  {
    code: 'zh',
    label: 'Chinese (Simplified)',
    nativeLabel: '简体中文',
    flag: '🇨🇳',
    localeTag: 'zh-CN',
  },
  { code: 'hi', label: 'Hindi', nativeLabel: 'हिन्दी', flag: '🇮🇳', localeTag: 'hi-IN' },
  { code: 'ar', label: 'Arabic', nativeLabel: 'العربية', flag: '🇸🇦', localeTag: 'ar-SA' },
  { code: 'fa', label: 'Persian', nativeLabel: 'فارسی', flag: '🇮🇷', localeTag: 'fa-IR' },
] as const;

/**
 * Read off the registry, so a new row there widens this type by itself.
 */
export type LanguageCode = (typeof REGISTRY)[number]['code'];

/**
 * What a picker needs for one row. Its code is never that of a hidden language.
 */
export interface LanguageOption {
  code: AppLanguage;
  /** The language's name in English. */
  label: string;
  /** The language's name in itself. */
  nativeLabel: string;
  flag: string;
}

/** Languages whose texts cover only a part of the interface: no picker offers them yet. */
export const HIDDEN_UNTIL_TRANSLATED = ['be', 'kk', 'uz', 'hy', 'az', 'ka', 'ky', 'tg'] as const;

type HiddenLanguage = (typeof HIDDEN_UNTIL_TRANSLATED)[number];

/** A language the interface can be shown in. */
export type AppLanguage = Exclude<LanguageCode, HiddenLanguage>;

/**
 * Hidden languages are included, so that their tables are registered as well.
 */
export const LANGUAGE_CODES: readonly LanguageCode[] = REGISTRY.map(({ code }) => code);

/**
 * Keeps the registry's order, whose first entry is also the fallback of `findLanguageOption`. An
 * empty array drops a hidden language, and the check narrows `code` to the type that the option
 * demands.
 */
export const SUPPORTED_LANGUAGES: readonly LanguageOption[] = REGISTRY.flatMap(
  ({ code, label, nativeLabel, flag }) => (isHidden(code) ? [] : [{ code, label, nativeLabel, flag }]),
);

export const SUPPORTED_LANGUAGE_CODES: readonly AppLanguage[] = SUPPORTED_LANGUAGES.map(({ code }) => code);

/**
 * Bare codes. They decide both the layout direction and whether formatted parts are isolated from
 * the text around them.
 */
export const RTL_LANGUAGES: readonly string[] = ['ar', 'fa'];

export const LANGUAGE_STORAGE_KEY = APP_STORAGE_KEYS.language;

/** Starts of locale names that need more than their base code to be recognised. */
const PREFIXES: readonly (readonly [string, AppLanguage])[] = [
  ['ru', 'ru'],
  ['uk', 'ru'],
  ['ua', 'ru'],
  ['ro', 'ro'],
  ['md', 'ro'],
  ['es', 'es'],
  ['fr', 'fr'],
  ['de', 'de'],
  ['pt', 'pt'],
  ['it', 'it'],
  ['tr', 'tr'],
  ['id', 'id'],
  ['in', 'id'],
  ['vi', 'vi'],
  ['zh', 'zh'],
  ['hi', 'hi'],
  ['ar', 'ar'],
  ['fa', 'fa'],
  ['pes', 'fa'],
  ['en', 'en'],
];

/** Turns any locale name, such as "pt_BR", into a language the interface can be shown in. */
export function resolveAppLanguage(input?: string | null): AppLanguage {
  // " EN_gb " becomes "en-gb", whose base is "en".
  const name = (input ?? '').trim().replaceAll('_', '-').toLowerCase();
  const base = name.split('-', 1)[0] ?? '';
  // This has to come before the prefixes: none of them starts "kk" or "uz", so those would end in
  // English instead of Russian.
  if (isHidden(base)) return 'ru';
  if (isAppLanguage(base)) return base;
  // Reached by bases that are no code of ours: other names for a language, such as "ua", "md" or
  // "in", and three-letter ones. "rus" starts with "ru" and gives Russian; "ja-jp" matches nothing
  // and gives English.
  return PREFIXES.find(([prefix]) => name.startsWith(prefix))?.[1] ?? 'en';
}

/**
 * An exact match: "RU", "pt-BR", a hidden language, null and undefined are all refused. Bring a
 * locale name through `resolveAppLanguage` first.
 */
export function isAppLanguage(code?: string | null): code is AppLanguage {
  return (SUPPORTED_LANGUAGE_CODES as readonly (string | null | undefined)[]).includes(code);
}

export function findLanguageOption(code: string): LanguageOption {
  const found = SUPPORTED_LANGUAGES.find((option) => option.code === code);
  // An unknown or hidden code gets the first option, Russian, whereas an unknown locale name
  // resolves to English.
  return found ?? (SUPPORTED_LANGUAGES[0] as LanguageOption);
}

export function formatLanguageLabel(option: LanguageOption): string {
  return `${option.flag} ${option.nativeLabel}`;
}

/**
 * Takes the base code alone: "ar" is true, but "ar-SA" is false.
 */
export function isRTL(code: string): boolean {
  return RTL_LANGUAGES.includes(code);
}

/**
 * Searches the whole registry, so a hidden language has its tag too: "kk" gives "kk-KZ". An
 * unknown code gets "en-US".
 */
export function localeTagForLanguage(code: string): string {
  return REGISTRY.find((language) => language.code === code)?.localeTag ?? 'en-US';
}

/**
 * Accepts any string and narrows it, which lets callers treat what remains as a language on offer.
 */
function isHidden(code: string): code is HiddenLanguage {
  return (HIDDEN_UNTIL_TRANSLATED as readonly string[]).includes(code);
}
