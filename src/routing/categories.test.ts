/*
 * Checks how host lists and category ids become routing rules, down to the complete built-in
 * document. The expected hosts are built from the same bundled lists that the code reads, so that
 * editing a list doesn't break the tests as long as it stays well-formed, sorted and free of
 * repeats.
 */
import { buildRouteOverlay, expandCategoryRules, expandMandatoryDirectIntoRules } from './categories';
import {
  CATEGORY_RU_DOMAINS,
  CORVATH_SERVICE_DIRECT_SUFFIXES,
  expandBundledGeositeRules,
  MANDATORY_DIRECT_DOMAINS,
} from './domainLists';
import type { OverlayRule } from './overlayTypes';
import { DEFAULT_ROUTING_PREFS } from './preferences';

const hostsOf = (rules: OverlayRule[]) => rules.flatMap((rule) => rule.domain_suffix ?? []);
/**
 * A rule that matches by something other than suffixes, such as addresses, counts as 0.
 */
const sizesOf = (rules: OverlayRule[]) => rules.map((rule) => rule.domain_suffix?.length ?? 0);

test('the service’s, the chosen and the Russian hosts always go direct, each listed once', () => {
  const rules = expandMandatoryDirectIntoRules('direct');
  const hosts = hostsOf(rules);
  const { suffixes, keywords } = CATEGORY_RU_DOMAINS;
  const lists = [CORVATH_SERVICE_DIRECT_SUFFIXES, MANDATORY_DIRECT_DOMAINS.suffixes, suffixes, keywords];
  expect(hosts).toEqual([...new Set([...lists.flat(), 'ru', 'xn--p1ai'])]);
  // Each rule but the last must be full: 1200 hosts would give 500, 500 and 200.
  expect(
    sizesOf(rules)
      .slice(0, -1)
      .every((size) => size === 500),
  ).toBe(true);
  expect(sizesOf(rules).at(-1)).toBeLessThanOrEqual(500);
  expect(CORVATH_SERVICE_DIRECT_SUFFIXES).toEqual(['corvath.example', 'api.corvath.example', 'corvath.ru']);
});

test.each([
  ['the hosts that always go direct', MANDATORY_DIRECT_DOMAINS.suffixes],
  ['the Russian sites', CATEGORY_RU_DOMAINS.suffixes],
])('%s are well-formed suffixes in order', (_name, suffixes) => {
  expect(suffixes).toEqual([...new Set(suffixes)].sort());
  // At least one dot is required, and capitals, a leading dot or a trailing dot fail. Single
  // labels belong in the keywords instead.
  expect(suffixes.filter((host) => !/^([a-z0-9]([a-z0-9-]*[a-z0-9])?\.)+[a-z0-9-]{2,}$/.test(host))).toEqual(
    [],
  );
});

test('the Russian sites are found by the name of their list alone', () => {
  const rules = expandBundledGeositeRules(' Category-RU ', 'proxy');
  // Expansion removes repeats, so this also demands that no keyword stands among the suffixes.
  expect(hostsOf(rules)).toEqual([...CATEGORY_RU_DOMAINS.suffixes, ...CATEGORY_RU_DOMAINS.keywords]);
  expect(rules.every((rule) => rule.outbound === 'proxy')).toBe(true);
  // The name of an inherited object member must not be found as a list.
  expect(expandBundledGeositeRules('constructor', 'proxy')).toEqual([]);
});

test('categories give their rules in the order asked for', () => {
  const networks = ['192.168.0.0/16', '10.0.0.0/8', '172.16.0.0/12', '169.254.0.0/16'];
  // 'games' and 'toString' are no categories and leave no gap: the first two rules come from
  // 'streaming-ru' and 'local-net', the rest from 'ru-sites'.
  const rules = expandCategoryRules(['streaming-ru', 'games', 'local-net', 'toString', 'ru-sites'], 'proxy');
  expect(rules.slice(0, 2)).toEqual([
    { domain_suffix: [expect.any(String), expect.any(String)], outbound: 'proxy' },
    { ip_cidr: networks, outbound: 'proxy' },
  ]);
  expect(rules.slice(2)).toEqual(expandBundledGeositeRules('category-ru', 'proxy'));
});

test('the built-in document follows the default choices', () => {
  const { rules, final } = buildRouteOverlay({ ...DEFAULT_ROUTING_PREFS, defaultMode: 'direct' });
  expect(final).toBe('direct');
  expect(rules).toEqual([
    ...expandMandatoryDirectIntoRules('direct'),
    ...expandCategoryRules(['ru-sites', 'banks', 'local-net'], 'direct'),
    ...expandCategoryRules(['social-blocked', 'ai'], 'proxy'),
  ]);
  // The last four rules are banks with 4 suffixes, the local network with addresses only, then
  // social networks and AI with 5 each.
  expect(sizesOf(rules.slice(-4) as OverlayRule[])).toEqual([4, 0, 5, 5]);
});
