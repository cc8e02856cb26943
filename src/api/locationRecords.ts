/*
 * Turns a catalogue entry of uncertain shape into a Location, trying several spellings for a field
 * and deriving the country code, flag and mobile mark when the entry doesn't state them.
 */
import { detectCountryCodeFromText } from '@/servers/countries';
import { countryCodeToFlagEmoji } from '@/servers/labels';
import { asRecord, firstPresent, numberFrom, withoutAbsent } from '@/tools/jsonRecord';
import type { Location } from '@/core/records';

/**
 * Matches whole words between spaces: "New York LTE" counts, "Lteville" doesn't.
 */
const MOBILE_NETWORK = /(?:^|\s)(?:lte|mobile|4g|5g)(?=\s|$)/i;

/** A server location of the backend's catalogue. */
export function normalizeLocation(entry: unknown): Location {
  const record = asRecord(entry) ?? {};
  const text = (...keys: string[]) => String(firstPresent(record, keys) ?? '').trim();

  const id = text('id', 'location', 'code', 'slug');
  const name = String(firstPresent(record, ['name', 'title', 'country']) ?? id).trim();
  const country = String(record.country ?? name).trim();
  const city = text('city', 'region');
  const words = [id, name, country, city].join(' ');
  // The surest source comes first: a stated code, then the id, then the words of the entry. "XX"
  // stands for an unknown country.
  const countryCode =
    text('countryCode', 'country_code', 'iso2').toUpperCase() ||
    codeFromId(id) ||
    detectCountryCodeFromText(words) ||
    'XX';

  return withoutAbsent<Location>({
    id,
    name,
    country,
    countryCode,
    city,
    ping: numberFrom(record.ping),
    emoji: record.emoji ? String(record.emoji) : (countryCodeToFlagEmoji(countryCode) ?? undefined),
    isAvailable: Boolean(firstPresent(record, ['isAvailable', 'is_available', 'active']) ?? true),
    isLte: Boolean(firstPresent(record, ['isLte', 'is_lte'])) || MOBILE_NETWORK.test(words),
  });
}

/**
 * "de" gives "DE"; an id of another length, except "usa", leaves the search to the text.
 */
function codeFromId(id: string): string | undefined {
  if (id.toLowerCase() === 'usa') return 'US';
  return id.length === 2 ? id.toUpperCase() : undefined;
}
