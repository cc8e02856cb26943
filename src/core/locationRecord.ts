import { asRecord, firstString, stringFrom } from '@/tools/jsonRecord';
import type { Location } from './records';

/** A location as the device holds it: older versions stored less of it. Null when it isn't one. */
export function storedLocation(input: unknown): Location | null {
  const record = asRecord(input);
  const id = stringFrom(record?.id);
  if (!record || !id) return null;
  return {
    ...record,
    id,
    name: stringFrom(record.name) ?? '',
    country: stringFrom(record.country) ?? '',
    countryCode: firstString(record, ['countryCode', 'country_code'])?.toUpperCase() ?? 'XX',
    city: stringFrom(record.city) ?? '',
    emoji: stringFrom(record.emoji),
    isAvailable: record.isAvailable !== false,
    isLte: record.isLte === true,
  };
}
