import { parseValidDate, twoDigits } from '@/tools/dates';
import { getI18nLanguage, getI18nLocaleTag } from './i18n';
import { isRTL } from './languages';

type DateInput = Parameters<typeof parseValidDate>[0];

const NO_DATE = '—';
const NO_BREAK_SPACE = '\u00a0';
const SUBSCRIPTION_TIME_ZONE = 'Europe/Moscow';
const MOSCOW_OFFSET_MS = 3 * 60 * 60 * 1000;

/** Languages whose readers know the units by their Russian letters. */
const CYRILLIC_UNIT_LANGUAGES: readonly string[] = ['ru', 'be', 'kk', 'ky', 'tg'];
const CYRILLIC_UNITS = ['Б', 'КБ', 'МБ', 'ГБ', 'ТБ'];
const LATIN_UNITS = ['B', 'KB', 'MB', 'GB', 'TB'];

const DATE_PARTS = { day: '2-digit', month: '2-digit', year: 'numeric' } as const;
// `hour12: false` would write the first hour of the day as 24 in some languages.
const TIME_PARTS = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;

/** A calendar date in the device's time zone. */
export function formatDate(value: DateInput): string {
  const date = parseValidDate(value);
  if (!date) return NO_DATE;
  try {
    return inOwnDirection(date.toLocaleDateString(formatTag(), DATE_PARTS));
  } catch {
    return [twoDigits(date.getDate()), twoDigits(date.getMonth() + 1), date.getFullYear()].join('.');
  }
}

/** A time of day in the device's time zone. */
export function formatTime(value: DateInput): string {
  const date = parseValidDate(value);
  if (!date) return NO_DATE;
  try {
    return date.toLocaleTimeString(formatTag(), TIME_PARTS);
  } catch {
    return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
  }
}

/** When something ends: the time alone if that is today, else with the day. */
export function formatDeadline(value: DateInput): string {
  const isToday = parseValidDate(value)?.toDateString() === new Date().toDateString();
  return isToday ? formatTime(value) : `${formatShortDate(value)}, ${formatTime(value)}`;
}

/** A day of the year, such as "December 31", in the device's time zone. */
export function formatDayAndMonth(value: DateInput): string {
  const date = parseValidDate(value);
  if (!date) return NO_DATE;
  try {
    const text = date.toLocaleDateString(formatTag(), { day: 'numeric', month: 'long' });
    return inOwnDirection(text.replaceAll(' ', NO_BREAK_SPACE));
  } catch {
    return [twoDigits(date.getDate()), twoDigits(date.getMonth() + 1)].join('.');
  }
}

/** A day with the short name of its month, such as "Dec 31" or "Dec 31, 2026", in the device's time zone. */
export function formatShortDate(value: DateInput, { withYear = false } = {}): string {
  const date = parseValidDate(value);
  if (!date) return NO_DATE;
  const year = withYear ? ({ year: 'numeric' } as const) : undefined;
  try {
    const text = date.toLocaleDateString(formatTag(), { day: 'numeric', month: 'short', ...year });
    return inOwnDirection(text);
  } catch {
    const parts: (string | number)[] = [twoDigits(date.getDate()), twoDigits(date.getMonth() + 1)];
    return (year ? [...parts, date.getFullYear()] : parts).join('.');
  }
}

/** The moment a subscription ends, in Moscow time wherever the device is. */
export function formatSubscriptionEnd(value: DateInput): string {
  const date = parseValidDate(value);
  if (!date) return NO_DATE;
  const tag = formatTag();
  const suffix = usesCyrillicUnits() ? 'МСК' : 'MSK';
  const render = (moment: Date, timeZone: string) => {
    const day = inOwnDirection(moment.toLocaleDateString(tag, { ...DATE_PARTS, timeZone }));
    const time = moment.toLocaleTimeString(tag, { ...TIME_PARTS, timeZone });
    return `${day}, ${time} ${suffix}`;
  };
  const shifted = new Date(date.getTime() + MOSCOW_OFFSET_MS);
  try {
    return render(date, SUBSCRIPTION_TIME_ZONE);
  } catch {
    // Some devices lack the zone's data.
  }
  try {
    return render(shifted, 'UTC');
  } catch {
    const day = [
      twoDigits(shifted.getUTCDate()),
      twoDigits(shifted.getUTCMonth() + 1),
      shifted.getUTCFullYear(),
    ].join('.');
    const time = `${twoDigits(shifted.getUTCHours())}:${twoDigits(shifted.getUTCMinutes())}`;
    return `${day}, ${time} ${suffix}`;
  }
}

/** An amount of traffic, such as "1.5 GB". */
export function formatBytes(bytes: number, maxFractionDigits = 2): string {
  const value = Number.isFinite(bytes) && bytes > 0 ? bytes : 0;
  const units = usesCyrillicUnits() ? CYRILLIC_UNITS : LATIN_UNITS;
  let unit = 0;
  let amount = value;
  while (amount >= 1024 && unit < units.length - 1) {
    amount /= 1024;
    unit += 1;
  }
  const digits = Math.max(0, maxFractionDigits);
  return inOwnDirection(`${formatNumber(amount, digits)}${NO_BREAK_SPACE}${units[unit]}`);
}

/** Roubles where plans are compared: grouped as in the interface's language. The "₽" stands in the text around them. */
export const planPrice = (amount: number): string => formatNumber(amount);

/** Roubles in an offer, an order or a receipt, without the "₽": grouped as in Russia, whatever the language. */
export const orderPrice = (amount: number): string => amount.toLocaleString('ru-RU');

export function formatNumber(
  amount: number,
  maximumFractionDigits = 2,
  minimumFractionDigits?: number,
): string {
  try {
    return amount.toLocaleString(formatTag(), { maximumFractionDigits, minimumFractionDigits });
  } catch {
    return String(Number(amount.toFixed(maximumFractionDigits)));
  }
}

/** An amount in any currency, written as the language does. */
export function formatMoney(amount: number, currency: string): string {
  const parts = { minimumFractionDigits: 0, maximumFractionDigits: 3 };
  try {
    return amount.toLocaleString(formatTag(), { ...parts, style: 'currency', currency });
  } catch {
    // Some devices don't know every currency.
    return `${amount} ${currency}`;
  }
}

/**
 * Arabic texts hold the digits 0 to 9 only. Android would write Saudi dates in the Islamic calendar, whatever the tag
 * asks for, and newer versions take Chinese without its script for an unknown language.
 */
const FORMAT_TAGS: { readonly [tag: string]: string } = {
  'ar-SA': 'ar-EG-u-nu-latn',
  'zh-CN': 'zh-Hans-CN',
};

function formatTag(): string {
  const tag = getI18nLocaleTag();
  return FORMAT_TAGS[tag] ?? tag;
}

function usesCyrillicUnits(): boolean {
  return CYRILLIC_UNIT_LANGUAGES.includes(getI18nLanguage());
}

/** Keeps a part in another script as it is: a line from right to left would reorder its digits and words. */
export function inOwnDirection(text: string): string {
  return isRTL(getI18nLanguage()) ? `\u2068${text}\u2069` : text;
}
