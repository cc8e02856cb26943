/*
 * Picks the plural category of a number with plain arithmetic. `pluralRule` looks a language up in
 * `RULES`, where several languages share one rule object and `withMillions` wraps a simple rule to
 * add a category. The rules keep no state.
 */
import type { LanguageCode } from './languages';

type PluralCategory = 'zero' | 'one' | 'two' | 'few' | 'many' | 'other';

interface PluralRule {
  /**
   * Has to name exactly the categories that `select` can return.
   */
  categories: readonly PluralCategory[];
  select(count: number): PluralCategory;
}

/**
 * The plural category of a number in each language, after the Unicode CLDR. The engine on the
 * device has no `Intl.PluralRules`, and a table of our own gives every platform the same texts.
 */
export function pluralRule(language: string): PluralRule {
  // A name that is no key of `RULES`, such as "pt-BR", gets the rule of one and other.
  return Object.hasOwn(RULES, language) ? RULES[language as LanguageCode] : oneIsSingular;
}

/**
 * Zero is divisible by a million too, hence the first condition.
 */
const isMillions = (n: number) => n !== 0 && n % 1_000_000 === 0;

const oneIsSingular: PluralRule = {
  categories: ['one', 'other'],
  select: (n) => (n === 1 ? 'one' : 'other'),
};

const belowTwoIsSingular: PluralRule = {
  categories: ['one', 'other'],
  // 0, 1 and 1.5 are "one".
  select: (n) => (n < 2 ? 'one' : 'other'),
};

const upToOneIsSingular: PluralRule = {
  categories: ['one', 'other'],
  // 0.5 is "one", but 1.5 is "other".
  select: (n) => (n <= 1 ? 'one' : 'other'),
};

const noPlural: PluralRule = { categories: ['other'], select: () => 'other' };

/**
 * The list is fixed, so this fits rules that have just "one" and "other".
 */
const withMillions = (rule: PluralRule): PluralRule => ({
  categories: ['one', 'many', 'other'],
  select: (n) => (isMillions(n) ? 'many' : rule.select(n)),
});

const eastSlavic: PluralRule = {
  categories: ['one', 'few', 'many', 'other'],
  select: (n) => {
    if (!Number.isInteger(n)) return 'other';
    // 11 to 14 are exceptions in every hundred: 21 is "one" and 22 "few", but 11 and 112 are
    // "many".
    const teen = n % 100 >= 11 && n % 100 <= 14;
    if (n % 10 === 1 && !teen) return 'one';
    return n % 10 >= 2 && n % 10 <= 4 && !teen ? 'few' : 'many';
  },
};

const romanian: PluralRule = {
  categories: ['one', 'few', 'other'],
  select: (n) => {
    if (n === 1) return 'one';
    // 0, 1.5, 19 and 101 are "few"; 20 and 120 are "other".
    const few = !Number.isInteger(n) || n === 0 || (n % 100 >= 1 && n % 100 <= 19);
    return few ? 'few' : 'other';
  },
};

const arabic: PluralRule = {
  categories: ['zero', 'one', 'two', 'few', 'many', 'other'],
  select: (n) => {
    if (n === 0) return 'zero';
    if (n === 1) return 'one';
    if (n === 2) return 'two';
    // 100 to 102 end up here, 103 is "few" and 111 "many".
    if (!Number.isInteger(n) || n % 100 < 3) return 'other';
    return n % 100 <= 10 ? 'few' : 'many';
  },
};

const RULES: Record<LanguageCode, PluralRule> = {
  ru: eastSlavic,
  en: oneIsSingular,
  be: eastSlavic,
  kk: oneIsSingular,
  uz: oneIsSingular,
  hy: belowTwoIsSingular,
  az: oneIsSingular,
  ka: oneIsSingular,
  ky: oneIsSingular,
  tg: oneIsSingular,
  ro: romanian,
  es: withMillions(oneIsSingular),
  fr: withMillions(belowTwoIsSingular),
  de: oneIsSingular,
  pt: withMillions(belowTwoIsSingular),
  it: withMillions(oneIsSingular),
  tr: oneIsSingular,
  id: noPlural,
  vi: noPlural,
  zh: noPlural,
  hi: upToOneIsSingular,
  ar: arabic,
  fa: upToOneIsSingular,
};
