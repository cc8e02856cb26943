import { API_BASE_URL, API_FALLBACK_URL } from '@/core/config';
import categoryRu from './data/categoryRu.json';
import mandatoryDirect from './data/mandatoryDirect.json';
import { rulesForHosts } from './longLists';
import type { Outbound, OverlayRule } from './overlayTypes';

/** The service's own domains. An empty entry would match every host there is. */
export const CORVATH_SERVICE_DIRECT_SUFFIXES: readonly string[] = [
  new URL(API_BASE_URL).hostname,
  new URL(API_FALLBACK_URL).hostname,
  'corvath.ru',
].filter(Boolean);

/** Hosts that only work, or work better, without the tunnel. */
export const MANDATORY_DIRECT_DOMAINS = mandatoryDirect;

/** Russian sites. The keywords are single labels, matched as suffixes too. */
export const CATEGORY_RU_DOMAINS = categoryRu;

const GEOSITE_LISTS = new Map([
  ['category-ru', [...new Set([...categoryRu.suffixes, ...categoryRu.keywords])]],
]);

/** The rules of a geosite list that ships with the application; none for any other name. */
export function expandBundledGeositeRules(listName: string, outbound: Outbound): OverlayRule[] {
  const hosts = GEOSITE_LISTS.get(listName.trim().toLowerCase()) ?? [];
  return rulesForHosts('domain_suffix', hosts, outbound);
}
