/*
 * Checks how a gift code is read from typed text, links and messages, and where the caret goes
 * after an edit. The functions under test keep no state, so the cases need no order.
 */
import { caretAfterEdit, normalizeGiftCode, parseGiftCodeInput } from './giftCode';

const CODE = 'CRVT-ABCD-EFGH-JKLM-2345';
const LINK = `https://corvath.example/gift#token=${CODE}`;

// The last CRVT marks where the code starts, so a doubled prefix or words before it drop out, and
// sixteen characters are taken from there, which cuts off -EXTRA. Where the percent sign breaks
// the decoding, the raw value is read.
test.each([
  CODE,
  'abcdefghjklm2345',
  ' crvt abcd efgh-jklm 2345 ',
  `CRVT-${CODE}`,
  LINK,
  `I'm giving you 30 days of Corvath. Open: ${LINK}\nIf the app asks for a code: ${CODE}`,
  `CRVT-Дарю тебе Corvath на 30 дн. Код: ${CODE}`,
  'zavoruzazu://gift?from=ann&TOKEN=crvt%2Dabcd%2Defghjklm2345&x=1',
  'zavoruzazu://gift?token=%ZZabcdefghjklm2345'.replace('%ZZ', '%'),
  `https://corvath.example/gift/${CODE}`,
  `${CODE}-EXTRA`,
])('%j is read', (input) => {
  expect(normalizeGiftCode(input)).toBe(CODE);
});

test.each([
  [null, 'CRVT-', false],
  [undefined, 'CRVT-', false],
  ['CRVT', 'CRVT-', false],
  ['crvt-abcd-e', 'CRVT-ABCD-E', false],
  ['АВСЕ-abcd', 'CRVT-ABCD', false],
  ['abcd-efgh-jklm-234o', 'CRVT-ABCD-EFGH-JKLM-234O', true],
  ['abcd-1', 'CRVT-ABCD-1', true],
  // Only the link's token counts.
  ['https://o.example/?id=10&token=abcd', 'CRVT-ABCD', false],
])('%j is no code yet', (input, formatted, hasAmbiguousCharacters) => {
  expect(parseGiftCodeInput(input)).toEqual({
    formatted,
    canonical: null,
    complete: false,
    hasAmbiguousCharacters,
  });
});

// Equal characters are counted from the end, and what stands before them is formatted. In the
// second case CD-EFGH is equal, which leaves CRVT-A and caret 6.
test.each([
  ['CRVT-ABCD-EFG', 'CRVT-ABCD-EFGH', undefined],
  // A letter is removed, a letter is added, and a dash is removed.
  ['CRVT-ABCD-EFGH', 'CRVT-ACD-EFGH', 6],
  ['CRVT-ACDE-FGH', 'CRVT-ABCDE-FGH', 7],
  ['CRVT-ABCD-EFGH', 'CRVT-ABCDEFGH', 9],
])('the caret stays where %j became %j', (before, typed, caret) => {
  expect(caretAfterEdit(before, typed)).toBe(caret);
});
