/*
 * Measures how long normalizing and deduplicating 5,000 device records takes, as a multiple of
 * reading the same records once. The records are built before timing, and both sides work on the
 * same array. `ratioToFloor` runs them in turns and gives the ratio that is reported with its
 * limit.
 */
import { dedupeDevices, normalizeDevice } from '../src/api/deviceRecords';
import { ratioToFloor } from './timing';

type Sent = Record<string, unknown>;

/** A long account history: most records say everything themselves, some are known by a configuration only. */
function sampleList(): Sent[] {
  return Array.from({ length: 5_000 }, (_, index): Sent => {
    // One minute apart, so the list runs from the oldest record to the newest.
    const created_at = new Date(1_760_000_000_000 + index * 60_000).toISOString();
    if (index % 10 === 0) {
      // Has no `device_id` and no name or platform of its own; those details stand only inside
      // `configs`.
      return {
        id: index,
        created_at,
        is_active: true,
        configs: [{ name: 'Tablet of Ann', platform: 'android' }],
      };
    }
    // Ids repeat after 4,000, so that there is something to merge: record 4,001 is
    // `installation-1` again, like record 1.
    return {
      id: index,
      device_id: `installation-${index % 4_000}`,
      telegram_id: '1200345',
      name: 'Pocket 7',
      type: 'android',
      platform: 'android',
      form_factor: 'phone',
      model_name: 'Pocket 7',
      is_active: true,
      is_online: index % 3 === 0,
      created_at,
      last_seen_at: created_at,
      last_session_ip: '203.0.113.7',
      os_version: '15',
    };
  });
}

/** One look at every character of every field. */
function plainPass(records: Sent[]): number {
  let sum = 0;
  for (const record of records) {
    for (const key in record) {
      const text = String(record[key]);
      // `| 0` keeps the sum a 32-bit integer however long the text is.
      for (let index = 0; index < text.length; index++) sum = (sum + text.charCodeAt(index)) | 0;
    }
  }
  return sum;
}

export async function run(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const records = sampleList();
  const ratio = await ratioToFloor({
    rounds: 30,
    floor: () => plainPass(records),
    work: () => dedupeDevices(records.map(normalizeDevice)),
  });
  return [{ name: 'device list / one pass over the same records', ratio, limit: 20 }];
}
