import { storage } from '../src/core/storage';
import { resolveRoutingOverlayJSON, serializeRoutingOverlay } from '../src/routing/overlay';
import { DEFAULT_ROUTING_PREFS, saveRoutingPrefs } from '../src/routing/preferences';
import { buildOverlayFromHappProfile } from '../src/routing/profileImport';
import { ratioToFloor } from './timing';

/** Both kinds of base with every domain list in them, built from what is stored, as before each connect. */
export async function run(): Promise<{ name: string; ratio: number; limit: number }[]> {
  return [await measure('built-in', false), await measure('imported', true)];
}

async function measure(base: string, useSubscriptionRouting: boolean) {
  await saveRoutingPrefs({ ...DEFAULT_ROUTING_PREFS, useSubscriptionRouting });
  await storeProfile(0);
  const finished: unknown = JSON.parse(await resolveRoutingOverlayJSON());
  let round = 0;
  const ratio = await ratioToFloor({
    rounds: 3000,
    // Another profile each time: none is known from the last document, as after a start.
    beforeEach: () => storeProfile(++round % 2),
    floor: () => JSON.stringify(finished),
    work: resolveRoutingOverlayJSON,
  });
  return { name: `${base} routing document / writing it as JSON`, ratio, limit: 2 };
}

const profiles = ['one.example', 'two.example'].map((site) =>
  serializeRoutingOverlay(buildOverlayFromHappProfile({ DirectSites: ['geosite:category-ru', site] })),
);

function storeProfile(index: number): Promise<void> {
  return storage.setSubscriptionRoutingOverlay(profiles[index]);
}
