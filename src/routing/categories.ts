/*
 * Turns the user's routing preferences into the built-in routing document. The catalogue describes
 * the categories; their ids, as listed in the preferences, are expanded into rules that each carry
 * one outbound. Mandatory direct hosts come first, then custom rules, then bypassed and forced
 * categories, and whatever no rule matches follows the final outbound. Long host lists are split
 * into several rules on the way.
 */
import {
  CATEGORY_RU_DOMAINS,
  CORVATH_SERVICE_DIRECT_SUFFIXES,
  expandBundledGeositeRules,
  MANDATORY_DIRECT_DOMAINS,
} from './domainLists';
import { rulesForHosts } from './longLists';
import type { Outbound, OverlayRule, RoutingOverlay, RuleMatch } from './overlayTypes';
import { outboundOfTheRest, type CustomRule, type RoutingPrefs } from './preferences';

export interface RoutingCategory {
  /**
   * The preferences refer to a category by this id, so renaming it makes a stored choice expand to
   * nothing.
   */
  id: string;
  title: string;
  subtitle: string;
  /** The list of the preferences that the category belongs in. */
  tier: 'bypass' | 'force';
  /**
   * Left empty for 'ru-sites' and without entries for 'local-net': the expansion handles these two
   * by id and never reads their templates.
   */
  matchTemplates: readonly Pick<RuleMatch, 'geoip' | 'domain_suffix' | 'domain_keyword'>[];
}

export const ROUTING_CATEGORY_CATALOG: readonly RoutingCategory[] = [
  {
    id: 'ru-sites',
    title: 'Российские сайты',
    subtitle: 'Яндекс, VK, маркетплейсы, новости и другие сайты России',
    tier: 'bypass',
    matchTemplates: [],
  },
  {
    id: 'banks',
    title: 'Банки и госуслуги',
    subtitle: 'Сбербанк, Т-Банк, ВТБ, налоговая служба',
    tier: 'bypass',
    matchTemplates: [{ domain_suffix: ['sberbank.ru', 'tbank.ru', 'vtb.ru', 'nalog.ru'] }],
  },
  {
    id: 'local-net',
    title: 'Локальная сеть',
    subtitle: 'Роутер, принтер, телевизор и другие устройства дома',
    tier: 'bypass',
    matchTemplates: [{ domain_suffix: [] }],
  },
  {
    id: 'streaming-ru',
    title: 'Российские видеосервисы',
    subtitle: 'Иви, Rutube',
    tier: 'bypass',
    matchTemplates: [{ domain_suffix: ['ivi.ru', 'rutube.ru'] }],
  },
  {
    id: 'social-blocked',
    title: 'Заблокированные соцсети',
    subtitle: 'Instagram, Facebook, X, LinkedIn',
    tier: 'force',
    matchTemplates: [
      { domain_suffix: ['instagram.com', 'facebook.com', 'x.com', 'twitter.com', 'linkedin.com'] },
    ],
  },
  {
    id: 'streaming-global',
    title: 'Зарубежный стриминг',
    subtitle: 'YouTube, Netflix, Spotify',
    tier: 'force',
    matchTemplates: [{ domain_suffix: ['youtube.com', 'netflix.com', 'spotify.com'] }],
  },
  {
    id: 'ai',
    title: 'ИИ-ассистенты',
    subtitle: 'ChatGPT, Claude, Gemini',
    tier: 'force',
    matchTemplates: [
      { domain_suffix: ['openai.com', 'chatgpt.com', 'anthropic.com', 'claude.ai', 'gemini.google.com'] },
    ],
  },
];

const LOCAL_NETWORKS = ['192.168.0.0/16', '10.0.0.0/8', '172.16.0.0/12', '169.254.0.0/16'];

/**
 * Built once at load. The set keeps the first place of a repeated host, so the service's own
 * domains stay in front. The last two entries are whole top-level zones, the second being the
 * encoded form of .рф.
 */
const MANDATORY_DIRECT = [
  ...new Set([
    ...CORVATH_SERVICE_DIRECT_SUFFIXES,
    ...MANDATORY_DIRECT_DOMAINS.suffixes,
    ...CATEGORY_RU_DOMAINS.suffixes,
    ...CATEGORY_RU_DOMAINS.keywords,
    'ru',
    'xn--p1ai',
  ]),
];

/**
 * The addresses stand both in the resolver entries and in the hosts table, so a change of resolver
 * has to touch both.
 */
export const BUILT_IN_DNS = {
  remote: { type: 'DoH', domain: 'https://cloudflare-dns.com/dns-query', ip: '1.1.1.1' },
  domestic: { type: 'DoH', domain: 'https://dns.google/dns-query', ip: '8.8.8.8' },
  hosts: { 'cloudflare-dns.com': '1.1.1.1', 'dns.google': '8.8.8.8' },
} as const;

/** The base document for a user who doesn't want the subscription's routing. */
export function buildRouteOverlay(prefs: RoutingPrefs): RoutingOverlay {
  // A custom rule for a .ru host comes after the mandatory 'ru' suffix, and a category stands
  // behind each custom rule. Moving a line here changes which of two overlapping rules comes
  // first.
  return {
    version: 1,
    rules: [
      ...expandMandatoryDirectIntoRules('direct'),
      ...prefs.customRules.map(ruleOf),
      ...expandCategoryRules(prefs.bypassCategoryIds, 'direct'),
      ...expandCategoryRules(prefs.forceVpnCategoryIds, 'proxy'),
    ],
    final: outboundOfTheRest(prefs),
    domainStrategy: 'IPIfNonMatch',
    dns: BUILT_IN_DNS,
  };
}

export function buildRouteOverlayJSON(prefs: RoutingPrefs): string {
  return JSON.stringify(buildRouteOverlay(prefs));
}

/** What goes past the tunnel whatever the user chooses. */
export function expandMandatoryDirectIntoRules(outbound: Outbound): OverlayRule[] {
  return rulesForHosts('domain_suffix', MANDATORY_DIRECT, outbound);
}

/**
 * Rules follow the order of the ids, and an id given twice yields its rules twice. The caller
 * picks the outbound; the category's tier isn't consulted.
 */
export function expandCategoryRules(ids: readonly string[], outbound: Outbound): OverlayRule[] {
  return ids.flatMap((id) => {
    // The array is shared between the results, not copied, so callers must not change it.
    if (id === 'local-net') return { ip_cidr: LOCAL_NETWORKS, outbound };
    if (id === 'ru-sites') return expandBundledGeositeRules('category-ru', outbound);
    const category = ROUTING_CATEGORY_CATALOG.find((each) => each.id === id);
    // An unknown id ends in an empty list. Each matcher gets a rule of its own, so a template with
    // a geoip and a suffix would give two rules, and either match is enough. Empty matchers are
    // dropped instead of becoming rules without a condition.
    return (category?.matchTemplates ?? []).flatMap(({ geoip, domain_suffix, domain_keyword }) => [
      ...(geoip?.length ? [{ geoip, outbound }] : []),
      ...(domain_suffix?.length ? [{ domain_suffix, outbound }] : []),
      ...(domain_keyword?.length ? [{ domain_keyword, outbound }] : []),
    ]);
  });
}

function ruleOf({ match, mode }: CustomRule): OverlayRule {
  // The outbound is written after the match, so nothing in the match can override it. Any mode but
  // 'bypass' and 'block' gives proxy.
  return { ...match, outbound: mode === 'bypass' ? 'direct' : mode === 'block' ? 'block' : 'proxy' };
}
