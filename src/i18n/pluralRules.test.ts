/*
 * Holds the app's own plural rules against `Intl.PluralRules`, in the category chosen for a count
 * and in the list of categories.
 */
import { LANGUAGE_CODES } from './languages';
import { pluralRule } from './pluralRules';

/**
 * 0 to 211 takes in 111 to 114, the teens after a hundred.
 */
const COUNTS = [...Array(212).keys(), 0.5, 1.5, 2.5, 11.5, 1000, 1001, 1_000_000, 1_000_001, 3_000_000];

// Node knows the Unicode rules that the device's engine lacks.
test.each(LANGUAGE_CODES)('%s has the plural forms of the Unicode CLDR', (language) => {
  const expected = new Intl.PluralRules(language);
  const rule = pluralRule(language);
  for (const count of COUNTS) expect([count, rule.select(count)]).toEqual([count, expected.select(count)]);
  expect([...rule.categories].sort()).toEqual([...expected.resolvedOptions().pluralCategories].sort());
});
