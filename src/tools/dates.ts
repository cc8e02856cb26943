const ISO_DATE =
  /^(\d{4})-(\d\d)-(\d\d)(?:[T ](\d\d):(\d\d)(?::(\d\d)(?:[.,](\d+))?)?\s?(Z|[+-]\d\d(?::?\d\d)?)?)?$/i;

/**
 * The one reader of dates from outside: ISO 8601 texts, milliseconds and dates. Texts aren't left to the
 * engine's parser, which takes "order 12" for a day in 2001 and differs between engines.
 */
export function parseValidDate(value: unknown): Date | null {
  if (typeof value === 'string') return parseIsoDate(value.trim());
  if (typeof value !== 'number' && !(value instanceof Date)) return null;
  const date = new Date(value);
  return Number.isNaN(date.getTime()) ? null : date;
}

/** Whether it happened less than `ms` ago. What lies in the future was noted before the clock was set back. */
export function isWithinLast(ms: number, happenedAt: number, now = Date.now()): boolean {
  const age = now - happenedAt;
  return age >= 0 && age < ms;
}

/** Whether a pause of at most `ms` still lasts. One that ends later was begun before the clock was set back. */
export function isWithinNext(ms: number, endsAt: number, now = Date.now()): boolean {
  return now < endsAt && endsAt - now <= ms;
}

/** A date as records keep it: texts stay as they were sent, milliseconds become one. */
export function dateText(value: unknown): string | null {
  if (value === undefined || value === null) return null;
  return typeof value === 'number' ? (parseValidDate(value)?.toISOString() ?? null) : String(value);
}

/** As clocks and calendars write a number: "07". */
export function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}

/** The device's calendar day, such as "2026-03-09". */
export function localDay(date = new Date()): string {
  return [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-');
}

function parseIsoDate(text: string): Date | null {
  const parts = ISO_DATE.exec(text);
  if (!parts) return null;
  const [, year, month, day, hour, minute, second = '00', fraction = '', zone = ''] = parts;
  // Engines roll the 31st of a short month over into the next one.
  if (Number(day) > new Date(Date.UTC(Number(year), Number(month), 0)).getUTCDate()) return null;
  const time = hour
    ? `T${hour}:${minute}:${second}.${fraction.slice(0, 3).padEnd(3, '0')}${isoZone(zone)}`
    : '';
  const date = new Date(`${year}-${month}-${day}${time}`);
  return Number.isNaN(date.getTime()) ? null : date;
}

/** "+03" and "+0300" are written "+03:00". */
function isoZone(zone: string): string {
  if (zone.length < 2) return zone.toUpperCase();
  return `${zone.slice(0, 3)}:${zone.slice(3).replace(':', '') || '00'}`;
}
