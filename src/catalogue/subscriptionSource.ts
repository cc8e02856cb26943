import type { Location } from '@/core/records';
import { withTimeout } from '@/tools/withTimeout';
import type { CatalogueServices, CatalogueWork, SubscriptionSource } from './services';
import { decodeSubscriptionPayload } from '@/servers/subscriptionLink';

/** The text that lists the servers of the subscription. */
export interface ServerList {
  /** As it was received. */
  body: string;
  text: string;
}

/** An account's servers, read before it enters. */
export interface ServersAhead {
  serverList: ServerList;
  backendLocations: Location[];
}

/** The system's HTTP client would wait for a silent server for ever, and every later refresh with it. */
const LINK_LIMIT_MS = 20_000;

/** The backend's own copy, else the one behind its link, else the one behind the link known from before. */
export async function findServerList(
  { subscription_base64: base64, subscription_url: url }: SubscriptionSource,
  { storage, fetchSubscriptionUrlBody }: CatalogueServices,
  { until, write }: CatalogueWork,
): Promise<ServerList | null> {
  const readLink = async (link: string) => serverListFrom(await fetchSubscriptionUrlBody(link));
  const own = serverListFrom(base64);
  if (own) {
    await write(async () => {
      if (await storage.getVlessSubscriptionUrl()) await storage.clearVlessSubscriptionUrl();
    });
    return own;
  }
  if (url) {
    await write(async () => {
      if ((await storage.getVlessSubscriptionUrl()) !== url) await storage.setVlessSubscriptionUrl(url);
    });
    const linked = await until(readLink(url));
    if (linked) return linked;
  }
  const knownUrl = await until(storage.getVlessSubscriptionUrl());
  return knownUrl ? until(readLink(knownUrl)) : null;
}

/** Asks for another account than the present one, whose entries are neither read nor changed. */
export async function readServersAhead(
  accessToken: string,
  { api, fetchSubscriptionUrlBody }: CatalogueServices,
): Promise<ServersAhead | null> {
  const [source, locations] = await Promise.all([
    api.getVlessSubscription(accessToken),
    api.getLocations(accessToken),
  ]);
  if (!source.success) return null;
  const { subscription_base64: base64, subscription_url: url } = source.data;
  const serverList =
    serverListFrom(base64) ?? (url ? serverListFrom(await fetchSubscriptionUrlBody(url)) : null);
  return serverList && { serverList, backendLocations: locations.success ? locations.data : [] };
}

function serverListFrom(received: string | null): ServerList | null {
  const body = (received ?? '').trim();
  const text = decodeSubscriptionPayload(body);
  return text.includes('vless://') ? { body, text } : null;
}

/** The text behind a subscription link; null when the link gives none. */
export async function fetchSubscriptionUrlBodySafe(url: string): Promise<string | null> {
  const request = new AbortController();
  const read = async () => {
    const response = await fetch(url, {
      headers: { Accept: 'text/plain, application/json, */*' },
      signal: request.signal,
    });
    return response.ok ? await response.text() : null;
  };
  try {
    return await withTimeout(read(), LINK_LIMIT_MS, () => {
      request.abort();
      return null;
    });
  } catch {
    // The catalogue keeps what it has, whatever the reason.
    return null;
  }
}
