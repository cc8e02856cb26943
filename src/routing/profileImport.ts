/*
 * Turns a routing link into the document that the engine follows. The link's payload is decoded to
 * JSON, whose members are then read one by one: site selectors and address lists become rules, and
 * the resolver members become the dns part. Unusable selectors, addresses and resolver values are
 * dropped or replaced by defaults, but a member that should be a list of texts and isn't makes the
 * whole conversion throw. Nothing is stored here, so each result depends on the input and the
 * bundled lists alone.
 */
import { decodeBase64Utf8 } from '@/servers/subscriptionLink';
import { asRecord, type JsonRecord } from '@/tools/jsonRecord';
import { BUILT_IN_DNS } from './categories';
import { expandBundledGeositeRules } from './domainLists';
import { rulesForHosts } from './longLists';
import type { DnsEndpoint, DomainStrategy, Outbound, OverlayRule, RoutingOverlay } from './overlayTypes';

/** The routing profile as its author wrote it; nothing about it is certain. */
export type HappRoutingProfile = JsonRecord;

/** The routing document of a link that a subscription carries, or null when the link can't be read. */
export function overlayFromHappLink(link: string): RoutingOverlay | null {
  // Null stands for a failed decoding only. The TypeError of textsOf is not caught here and
  // reaches the caller.
  const profile = decodeHappRoutingLink(link);
  return profile && buildOverlayFromHappProfile(profile);
}

export function decodeHappRoutingLink(link: string): HappRoutingProfile | null {
  // The pattern isn't anchored, so text before the link is skipped, and everything after the last
  // slash of the prefix is payload, line breaks included.
  const payload = link.match(/happ:\/\/routing\/onadd\/(.*)/is)?.[1]?.trim();
  if (!payload) return null;
  try {
    const profile: unknown = JSON.parse(decodeBase64Utf8(payload));
    // Since typeof null is "object", a payload of null comes out as null by this branch too. An
    // array passes and acts as a profile without members; a number or a text gives null.
    return typeof profile === 'object' ? (profile as HappRoutingProfile | null) : null;
  } catch {
    return null;
  }
}

export function buildOverlayFromHappProfile(profile: HappRoutingProfile): RoutingOverlay {
  // Takes the names of two profile members, not their values. Within one outbound the site rules
  // precede the address rules.
  const rules = (sites: string, addresses: string, outbound: Outbound) => [
    ...happDomainSelectorsToRules(textsOf(profile, sites), outbound),
    ...happIpsToRules(textsOf(profile, addresses), outbound),
  ];
  const hosts = normalizeDnsHosts(profile.DnsHosts);
  // The earliest matching rule decides, so the order of the three groups is their priority: a host
  // listed under both BlockSites and ProxySites is blocked.
  return {
    version: 1,
    rules: [
      ...rules('BlockSites', 'BlockIp', 'block'),
      ...rules('DirectSites', 'DirectIp', 'direct'),
      ...rules('ProxySites', 'ProxyIp', 'proxy'),
    ],
    final: 'proxy',
    domainStrategy: STRATEGIES.find((strategy) => strategy === profile.DomainStrategy) ?? 'IPIfNonMatch',
    dns: {
      remote: normalizeDnsEndpoint(
        profile.RemoteDNSType,
        profile.RemoteDNSDomain,
        profile.RemoteDNSIP,
        BUILT_IN_DNS.remote.ip,
      ),
      domestic: normalizeDnsEndpoint(
        profile.DomesticDNSType,
        profile.DomesticDNSDomain,
        profile.DomesticDNSIP,
        BUILT_IN_DNS.domestic.ip,
      ),
      ...(hosts ? { hosts } : {}),
    },
  };
}

const STRATEGIES: readonly DomainStrategy[] = ['AsIs', 'IPOnDemand', 'IPIfNonMatch'];

/** A single text is a list of one. Fails on what can't be a list: half a profile would route wrongly. */
function textsOf(profile: HappRoutingProfile, member: string): string[] {
  // A missing member and an explicit null both mean an empty list.
  const value = profile[member] ?? [];
  const list: unknown[] | null = typeof value === 'string' ? [value] : Array.isArray(value) ? value : null;
  // With no list at all the optional call gives undefined, so this throws for that case as well as
  // for a wrong entry. An empty list passes.
  if (!list?.every((entry) => typeof entry === 'string')) {
    throw new TypeError(`${member} of the routing profile is no list of texts`);
  }
  return list as string[];
}

/**
 * Collects the selectors by kind first, so that each kind ends up in few rules instead of one rule
 * per selector. Input order survives only within a kind.
 */
export function happDomainSelectorsToRules(selectors: readonly string[], outbound: Outbound): OverlayRule[] {
  const geosite: OverlayRule[] = [];
  const hosts: string[] = [];
  const suffixes: string[] = [];
  const keywords: string[] = [];
  const expressions: string[] = [];
  for (const entry of selectors) {
    const selector = entry.trim();
    // The defaults apply when the pattern doesn't match: "plain.example" becomes kind "domain"
    // with the whole selector as text. For "keyword:" the text is an empty string, not undefined,
    // so it stays empty and is skipped below.
    const [, kind = 'domain', text = selector] = selector.match(SELECTOR) ?? [];
    // A prefix with nothing behind it would match every host.
    if (!text.trim()) continue;
    // "geoip" has no case and is dropped here, as country codes are among the addresses.
    switch (kind.toLowerCase()) {
      case 'geosite':
        geosite.push(...expandBundledGeositeRules(text, outbound));
        break;
      case 'regexp':
        expressions.push(text);
        break;
      case 'keyword':
        keywords.push(text);
        break;
      case 'full':
        hosts.push(text);
        break;
      case 'domain':
        // "a.example" gives the host "a.example" and the suffix ".a.example"; ".a.example" gives
        // the suffix alone.
        if (!text.startsWith('.')) hosts.push(text);
        suffixes.push(text.startsWith('.') ? text : `.${text}`);
    }
  }
  return [
    ...geosite,
    ...rulesForHosts('domain', hosts, outbound),
    ...rulesForHosts('domain_suffix', suffixes, outbound),
    ...(keywords.length ? [{ domain_keyword: keywords, outbound }] : []),
    ...(expressions.length ? [{ domain_regex: expressions, outbound }] : []),
  ];
}

/**
 * "geoip" must be listed although it yields no rule, or "geoip:ru" would be taken for a domain
 * name. The text behind the first colon may contain further colons.
 */
const SELECTOR = /^(geosite|geoip|regexp|keyword|full|domain):(.*)$/is;

/** Country codes are left out: the engine may lack the database for them. */
export function happIpsToRules(addresses: readonly string[], outbound: Outbound): OverlayRule[] {
  // Trimming comes first because isAddress accepts no spaces. When nothing is left there is no
  // rule, rather than one with an empty list.
  const ranges = addresses
    .map((address) => address.trim())
    .filter(isAddress)
    .map((address) => {
      if (address.includes('/')) return address;
      // A single address becomes a range of one: 32 bits, or 128 when it has a colon.
      return `${address}/${address.includes(':') ? 128 : 32}`;
    });
  return ranges.length ? [{ ip_cidr: ranges, outbound }] : [];
}

export function normalizeDnsEndpoint(
  type: unknown,
  url: unknown,
  address: unknown,
  fallbackAddress: string,
): DnsEndpoint {
  const ip = plainAddress(address) ?? fallbackAddress;
  const domain = typeof url === 'string' ? url.trim() : '';
  // Both the type and a whole https URL are needed. Otherwise the endpoint is plain DoU and the
  // URL is left out, even if the type asked for DoH.
  const isEncrypted = String(type).toLowerCase() === 'doh' && /^https:\/\/[^\s/]+(\/\S*)?$/i.test(domain);
  return isEncrypted ? { type: 'DoH', domain, ip } : { type: 'DoU', ip };
}

export function normalizeDnsHosts(value: unknown): Record<string, string> | undefined {
  const hosts: Record<string, string> = {};
  for (const [name, address] of Object.entries(asRecord(value) ?? {})) {
    // Names that differ only in case or outer spaces fall together, and the later one wins.
    const host = name.trim().toLowerCase();
    const ip = plainAddress(address);
    if (ip && /^[a-z0-9.-]{1,253}$/.test(host)) hosts[host] = ip;
  }
  // Undefined rather than an empty object lets the caller leave the member out.
  return Object.keys(hosts).length ? hosts : undefined;
}

/** An address without a prefix length. */
function plainAddress(value: unknown): string | null {
  const address = typeof value === 'string' ? value.trim() : '';
  return isAddress(address) && !address.includes('/') ? address : null;
}

function isAddress(text: string): boolean {
  // The second test keeps out words made of hex digits, such as "fade".
  return /^[0-9a-f.:]+(\/\d{1,3})?$/i.test(text) && /[.:]/.test(text);
}
