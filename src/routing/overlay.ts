import { asRecord, parseRecord } from '@/tools/jsonRecord';
import { createSerialChain } from '@/tools/serialChain';
import { storage } from '@/core/storage';
import { withTimeout } from '@/tools/withTimeout';
import { VPNNativeModule } from '@/platform/vpnModule';
import { buildRouteOverlay, expandMandatoryDirectIntoRules } from './categories';
import type { Outbound, OverlayRule, RoutingOverlay } from './overlayTypes';
import { loadRoutingPrefs, outboundOfTheRest, type CustomRule, type RoutingPrefs } from './preferences';

const NATIVE_CALL_LIMIT_MS = 5000;

/** One at a time: of two hand-overs the engine must keep the later one. */
const inTurn = createSerialChain();

/** Gives the engine the rules for its next start. */
export function syncRoutingRulesToNative(): Promise<void> {
  return inTurn(async () => {
    if (!VPNNativeModule?.saveRoutingRulesJSON) return;
    const json = await resolveRoutingOverlayJSON();
    await withTimeout(
      Promise.resolve(VPNNativeModule.saveRoutingRulesJSON(json)),
      NATIVE_CALL_LIMIT_MS,
      () => new Error('The engine does not take the routing rules'),
    );
  });
}

/** The document that is in force now, from the stored choices and the subscription's profile. */
export async function resolveRoutingOverlayJSON(): Promise<string> {
  const prefs = await loadRoutingPrefs();
  const { overlay } = await loadBaseRoutingOverlay(prefs);
  const { version, rules, ...rest } = composeEffectiveOverlay(prefs.customRules, overlay);
  const ruleTexts = rules.map((rule) => ALWAYS_DIRECT.get(rule) ?? JSON.stringify(rule));
  return `{"version":${version},"rules":[${ruleTexts.join()}],${JSON.stringify(rest).slice(1)}`;
}

/** The rules that head every document, with their JSON: half of the whole, and always the same. */
const ALWAYS_DIRECT = new Map(
  expandMandatoryDirectIntoRules('direct').map((rule) => [rule, JSON.stringify(rule)]),
);

/** The rules that the user's own come on top of. */
export async function loadBaseRoutingOverlay(
  prefs: RoutingPrefs,
): Promise<{ overlay: RoutingOverlay; source: 'builtin' | 'subscription' }> {
  if (!prefs.useSubscriptionRouting) {
    return { overlay: buildRouteOverlay({ ...prefs, customRules: [] }), source: 'builtin' };
  }
  const imported = parseOverlay(await storage.getSubscriptionRoutingOverlay());
  const overlay: RoutingOverlay = {
    ...NO_ROUTING,
    ...imported,
    version: 1,
    // The subscription doesn't decide over the rest of the traffic.
    final: outboundOfTheRest(prefs),
    domainStrategy: imported?.domainStrategy || NO_ROUTING.domainStrategy,
  };
  return { overlay, source: 'subscription' };
}

const NO_ROUTING: RoutingOverlay = { version: 1, rules: [], final: 'proxy', domainStrategy: 'IPIfNonMatch' };

/** What must go direct comes before everything else, and the user's own rules before the base. */
export function composeEffectiveOverlay(
  customRules: readonly CustomRule[],
  base: RoutingOverlay,
): RoutingOverlay {
  return {
    ...base,
    version: 1,
    rules: [
      ...ALWAYS_DIRECT.keys(),
      ...customRules.flatMap((rule) => customRuleToOverlayRule(rule) ?? []),
      ...base.rules,
    ],
  };
}

const OUTBOUNDS = new Map<unknown, Outbound>([
  ['bypass', 'direct'],
  ['force', 'proxy'],
  ['block', 'block'],
]);

/** Null for a stored rule of a mode that doesn't exist: the engine couldn't follow it. */
export function customRuleToOverlayRule({ match, mode }: CustomRule): OverlayRule | null {
  const outbound = OUTBOUNDS.get(mode);
  return outbound ? { ...match, outbound } : null;
}

export function serializeRoutingOverlay(overlay: RoutingOverlay): string {
  return JSON.stringify(overlay);
}

const COUNTED = ['domain', 'domain_suffix', 'domain_keyword', 'domain_regex', 'ip_cidr', 'rule_set'];

/** How many entries of a stored document go which way. */
export function summarizeOverlay(overlay: unknown): Record<Outbound | 'total', number> {
  const counts = { direct: 0, proxy: 0, block: 0, total: 0 };
  const rules = asRecord(overlay)?.rules;
  if (!Array.isArray(rules)) return counts;
  for (const each of rules) {
    const rule = asRecord(each) ?? {};
    let entries = 0;
    for (const matcher of COUNTED) {
      const list = rule[matcher];
      if (Array.isArray(list)) entries += list.length;
    }
    const { outbound } = rule;
    if (outbound === 'direct' || outbound === 'proxy' || outbound === 'block') counts[outbound] += entries;
    counts.total += entries;
  }
  return counts;
}

/** A stored document; null when there is none that can be read. */
export function parseOverlay(text: string | null): Partial<RoutingOverlay> | null {
  const overlay = parseRecord(text);
  return Array.isArray(overlay?.rules) ? overlay : null;
}
