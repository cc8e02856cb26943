import type { Location, VlessUriMap } from '@/core/records';
import { extractHappRoutingLink, parseSubscriptionMeta } from '@/servers/subscriptionLink';
import { uriOf } from './catalogueEntries';
import type { CatalogueServices, CatalogueWork } from './services';
import type { ServerList } from './subscriptionSource';

/** Writes only what has changed: the keychain is slow, and a connect may be waiting behind these writes. */
export async function storeServerList(
  { body, text }: ServerList,
  uriById: VlessUriMap,
  { storage, now }: CatalogueServices,
  { write }: CatalogueWork,
): Promise<void> {
  await write(async () => {
    if ((await storage.getVlessSubscriptionB64()) !== body) await storage.setVlessSubscriptionB64(body);
  });
  await write(async () => {
    if ((await storage.getVlessSubscriptionDecoded()) !== text) {
      await storage.setVlessSubscriptionDecoded(text);
    }
  });
  await write(() => storage.setSubscriptionParsedMeta({ parsedAt: now(), ...parseSubscriptionMeta(text) }));
  await write(async () => {
    if (!isSameJson(await storage.getVlessUriById(), uriById)) await storage.setVlessUriById(uriById);
  });
}

/** One after another, so that a connect's own write gets in between. */
export async function storeLocationConfigs(
  locations: readonly Location[],
  uriById: VlessUriMap,
  { storage }: CatalogueServices,
  { isCurrent, write }: CatalogueWork,
): Promise<void> {
  for (const { id } of locations) {
    const uri = uriOf(uriById, id);
    if (!uri) continue;
    if (!isCurrent()) return;
    await write(async () => {
      if ((await storage.getVlessConfigForLocation(id)) !== uri) {
        await storage.setVlessConfigForLocation(id, uri);
      }
    }).catch(() => {
      // The connect then finds the server in the map of all servers, which is stored too.
    });
  }
}

/** One after another, too. What `isNeeded` names stays until a later refresh, as does what the keychain keeps. */
export async function removeOtherConfigs(
  isNeeded: (locationId: string) => boolean,
  { storage }: CatalogueServices,
  { isCurrent, write }: CatalogueWork,
): Promise<void> {
  for (const id of await storage.getConfiguredLocationIds()) {
    if (!isCurrent()) return;
    if (isNeeded(id)) continue;
    await write(() => storage.removeVlessConfigForLocation(id)).catch(() => undefined);
  }
}

/** A subscription that carries no profile leaves the last one in force. */
export async function takeRoutingProfile(
  text: string,
  { storage, routing }: CatalogueServices,
  { write }: CatalogueWork,
): Promise<void> {
  const link = extractHappRoutingLink(text);
  if (!link) return;
  try {
    const overlay = routing.overlayFromHappLink(link);
    if (!overlay) return;
    const json = routing.serializeRoutingOverlay(overlay);
    await write(() => storage.setSubscriptionRoutingOverlay(json));
    await routing.syncRoutingRulesToNative();
  } catch {
    // The servers are worth having without it, and the engine gets the profile before its next start.
  }
}

export function isSameJson(a: unknown, b: unknown): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}
