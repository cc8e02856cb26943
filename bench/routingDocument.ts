import { storage } from '../src/core/storage';
import { resolveRoutingOverlayJSON, serializeRoutingOverlay } from '../src/routing/overlay';
import { DEFAULT_ROUTING_PREFS, saveRoutingPrefs } from '../src/routing/preferences';
import { buildOverlayFromHappProfile } from '../src/routing/profileImport';

const ROUNDS = 10;
/** The clock counts whole milliseconds here, and one document takes less. */
const DOCUMENTS = 400;

/** Both kinds of base with every domain list in them, built from what is stored, as before each connect. */
export async function run(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const profile = buildOverlayFromHappProfile({ DirectSites: ['geosite:category-ru', 'bank.example'] });
  await storage.setSubscriptionRoutingOverlay(serializeRoutingOverlay(profile));
  const measure = async (base: string, useSubscriptionRouting: boolean) => {
    await saveRoutingPrefs({ ...DEFAULT_ROUTING_PREFS, useSubscriptionRouting });
    return { name: `${base} routing document / writing it as JSON`, ratio: await ratioToWriting(), limit: 2 };
  };
  return [await measure('built-in', false), await measure('imported', true)];
}

async function ratioToWriting(): Promise<number> {
  const json = await resolveRoutingOverlayJSON();
  const finished: unknown = JSON.parse(json);
  let floor = Infinity;
  let building = Infinity;
  // In turns, so that a busy machine slows both.
  for (let round = 0; round < ROUNDS; round++) {
    floor = Math.min(floor, await timed(json, () => JSON.stringify(finished)));
    building = Math.min(building, await timed(json, resolveRoutingOverlayJSON));
  }
  return building / floor;
}

async function timed(expected: string, work: () => string | Promise<string>): Promise<number> {
  const started = performance.now();
  let same = true;
  for (let count = 0; count < DOCUMENTS; count++) same &&= (await work()).length === expected.length;
  const elapsed = performance.now() - started;
  if (!same) throw new Error('The documents differ');
  return elapsed;
}
