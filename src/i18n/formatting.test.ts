/*
 * Pins the exact strings that the formatters give for amounts, dates and times in several
 * languages, and what they fall back to when the engine throws. Each test sets the language first,
 * since the formatters read it from the shared translation instance. Failing engines are imitated
 * by spies on the built-in prototypes.
 */
import {
  formatBytes,
  formatDate,
  formatDayAndMonth,
  formatDeadline,
  formatMoney,
  formatShortDate,
  formatSubscriptionEnd,
} from './formatting';
import { changeAppLanguage } from './i18n';

// Spies on `Number` and `Date` prototypes and the chosen language would otherwise leak into the
// next test.
afterEach(async () => {
  jest.restoreAllMocks();
  await changeAppLanguage('en');
});

// The second number is the limit of fraction digits, 2 when left out. 1536 / 1024 is 1.5, which
// rounds to 2 with no digits. 1024 ** 5 stays at 1,024 TB because there is no greater unit, and a
// limit of -1 is raised to 0.
test.each([
  ['en', [0], '0 B'],
  ['en', [-5], '0 B'],
  ['en', [NaN], '0 B'],
  ['en', [0.5], '0.5 B'],
  ['en', [1023], '1,023 B'],
  ['en', [1024], '1 KB'],
  ['en', [1536, 1], '1.5 KB'],
  ['en', [1536, 0], '2 KB'],
  ['en', [1024 ** 5, -1], '1,024 TB'],
  ['ru', [1536, 1], '1,5 КБ'],
] as const)('in %s, %j bytes read %s', async (language, [bytes, digits], text) => {
  await changeAppLanguage(language);
  expect(formatBytes(bytes, digits)).toBe(text.replace(' ', '\u00a0'));
});

test('writes an amount by hand when the engine cannot', () => {
  jest.spyOn(Number.prototype, 'toLocaleString').mockImplementation(() => {
    throw new RangeError('no locale data');
  });
  // The fallback goes through `toFixed`, and `Number` drops the trailing zero: "1.50" becomes 1.5.
  expect(formatBytes(1536)).toBe('1.5\u00a0KB');
});

test('a subscription ends in Moscow time, with midnight written as 00', async () => {
  expect(formatSubscriptionEnd('2026-12-31T20:59:00Z')).toBe('12/31/2026, 23:59 MSK');
  // 21:05 UTC plus three hours is 00:05 on the next day, so day, month and year all turn.
  expect(formatSubscriptionEnd('2026-12-31T21:05:00Z')).toBe('01/01/2027, 00:05 MSK');
  await changeAppLanguage('ru');
  expect(formatSubscriptionEnd('2026-12-31T20:59:00Z')).toBe('31.12.2026, 23:59 МСК');
});

test('Arabic dates and amounts keep the Gregorian year and the digits 0 to 9', async () => {
  await changeAppLanguage('ar');
  // Takes out the invisible direction marks, so that the visible characters can be compared.
  const plain = (text: string) => text.replace(/[\u200f\u2068\u2069]/g, '');
  expect(plain(formatSubscriptionEnd('2026-12-31T20:59:00Z'))).toBe('31/12/2026, 23:59 MSK');
  expect(plain(formatBytes(1536))).toBe('1.5\u00a0KB');
  expect(plain(formatMoney(199, 'RUB'))).toMatch(/^199\s/);
  expect(plain(formatDayAndMonth(new Date(2026, 11, 31)))).toBe('31\u00a0ديسمبر');
});

test('a date in Arabic stays in one piece within an English sentence', async () => {
  await changeAppLanguage('ar');
  const moment = new Date(2026, 11, 31, 12);
  expect(formatSubscriptionEnd(moment)).toMatch(/^\u2068[^,]+\u2069, /);
  expect(formatShortDate(moment, { withYear: true })).toMatch(/^\u2068.+2026\u2069$/);
});

test.each(['Europe/Moscow', ''])('a device without the zone %p still shows Moscow time', (missing) => {
  const original = Date.prototype.toLocaleDateString;
  // One case refuses the Moscow zone alone, so the shifted moment is rendered as UTC, with
  // slashes. The other refuses every zone, and the date is put together by hand, with dots.
  jest.spyOn(Date.prototype, 'toLocaleDateString').mockImplementation(function (this: Date, tag, options) {
    if (!missing || options?.timeZone === missing) throw new RangeError('no zone');
    return original.call(this, tag, options);
  });
  const expected = missing ? '01/01/2027, 00:05 MSK' : '01.01.2027, 00:05 MSK';
  expect(formatSubscriptionEnd('2026-12-31T21:05:00Z')).toBe(expected);
});

test('a deadline tells its day unless that is today', () => {
  jest.useFakeTimers({ now: new Date(2026, 11, 30, 14, 52) });
  expect(formatDeadline(new Date(2026, 11, 30, 18))).toBe('18:00');
  // Exactly 24 hours later, yet another calendar day: the day is compared, not the time that is
  // left.
  expect(formatDeadline(new Date(2026, 11, 31, 14, 52))).toBe('Dec 31, 14:52');
  jest.useRealTimers();
});

test('shows a dash for what is no date', () => {
  expect([formatDate(''), formatDate(null), formatDate('soon'), formatSubscriptionEnd(undefined)]).toEqual([
    '—',
    '—',
    '—',
    '—',
  ]);
  expect(formatDate(new Date(2026, 11, 31))).toBe('12/31/2026');
});
