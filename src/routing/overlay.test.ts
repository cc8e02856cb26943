/*
 * Checks how the stored choices and the subscription's imported profile are merged into one
 * routing document, and how that document reaches the simulated engine. The helpers write both
 * sources as raw text, so that unreadable content can be planted, and read back either the
 * resolved document or what the engine received. The hand-over tests delay or fail the engine's
 * save under fake timers, which are put back after each test.
 */
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import { BUILT_IN_DNS, expandMandatoryDirectIntoRules } from './categories';
import { resolveRoutingOverlayJSON, summarizeOverlay, syncRoutingRulesToNative } from './overlay';
import type { OverlayRule, RoutingOverlay } from './overlayTypes';
import { DEFAULT_ROUTING_PREFS, loadRoutingPrefs, saveRoutingPrefs, type CustomRule } from './preferences';

const alwaysDirect = expandMandatoryDirectIntoRules('direct');
const block: OverlayRule = { domain: ['ads.example'], outbound: 'block' };
/**
 * The cast lets through modes that the type forbids, which a stored text may still contain.
 */
const custom = (mode: string, suffix: string) =>
  ({ id: `c_${suffix}`, match: { domain_suffix: [suffix] }, mode }) as CustomRule;

const effective = async () => JSON.parse(await resolveRoutingOverlayJSON()) as RoutingOverlay;
/**
 * Empty text stands for an engine that has received nothing.
 */
const received = () => simulated.vpn.received().routingRules ?? '';
const store = (prefs: object) => storage.setRoutingPrefs(JSON.stringify(prefs));
const storeImported = (overlay: object) => storage.setSubscriptionRoutingOverlay(JSON.stringify(overlay));

afterEach(() => jest.useRealTimers());

test('without a profile from the subscription only the direct hosts have rules', async () => {
  const expected = { version: 1, rules: alwaysDirect, final: 'proxy', domainStrategy: 'IPIfNonMatch' };
  expect(await effective()).toEqual(expected);
  // A text cut short, a value that is no object and rules that are no list all count as no
  // profile.
  for (const unreadable of ['{"rules":', '5', '{"rules":{}}']) {
    await storage.setSubscriptionRoutingOverlay(unreadable);
    expect(await effective()).toEqual(expected);
  }
});

test('the user’s own rules stand between the direct hosts and the subscription’s profile', async () => {
  const dns = { remote: { type: 'DoU', ip: '192.0.2.1' }, domestic: { type: 'DoU', ip: '192.0.2.2' } };
  // Version 7 must come out as 1 and the final outbound must follow the user's default mode, while
  // dns and the unknown member pass through unchanged.
  await storeImported({ version: 7, rules: [block], final: 'proxy', dns, note: 'kept' });
  // 'constructor' is a name that plain objects inherit, so a bare lookup of the mode would find
  // something. The rule is expected to be left out.
  const customRules = [custom('force', 'b.example'), custom('constructor', 'x.example')];
  await store({ defaultMode: 'direct', customRules: [...customRules, custom('block', 'a.example')] });
  expect(await effective()).toEqual({
    version: 1,
    rules: [
      ...alwaysDirect,
      { domain_suffix: ['b.example'], outbound: 'proxy' },
      { domain_suffix: ['a.example'], outbound: 'block' },
      block,
    ],
    final: 'direct',
    domainStrategy: 'IPIfNonMatch',
    dns,
    note: 'kept',
  });
  // The profile's own strategy wins; 'IPIfNonMatch' only fills in for a missing one.
  await storeImported({ rules: [], domainStrategy: 'AsIs' });
  expect((await effective()).domainStrategy).toBe('AsIs');
});

test('the built-in categories take the place of the profile, and custom rules come once', async () => {
  await storeImported({ rules: [block] });
  await store({ useSubscriptionRouting: false, customRules: [custom('bypass', 'a.example')] });
  const { rules, dns } = await effective();
  const own = alwaysDirect.length;
  expect(rules[own]).toEqual({ domain_suffix: ['a.example'], outbound: 'direct' });
  // The built-in document brings its own direct rules, so they appear a second time after the
  // custom ones. With two such rules, the custom rule has index 2 and the repeat takes 3 and 4.
  expect(rules.slice(own + 1, 2 * own + 1)).toEqual(alwaysDirect);
  // Splitting at a text that occurs once gives two pieces. The built-in document would also carry
  // the custom rule, so a second copy would show here.
  expect(JSON.stringify(rules).split('a.example')).toHaveLength(2);
  expect(rules.slice(-2).map((rule) => rule.outbound)).toEqual(['proxy', 'proxy']);
  expect(dns).toEqual(BUILT_IN_DNS);
});

// Each value has the wrong shape for a list. Such choices must stop the hand-over before the
// engine gets anything, rather than be skipped.
test.each([
  [{ customRules: {} }],
  [{ useSubscriptionRouting: false, bypassCategoryIds: 'banks' }],
  [{ useSubscriptionRouting: false, forceVpnCategoryIds: null }],
])('fails on %j instead of sending half of the choices', async (prefs) => {
  await store(prefs);
  await expect(syncRoutingRulesToNative()).rejects.toThrow();
  expect(received()).toBe('');
});

describe('the stored choices', () => {
  test.each(['', '{', 'null', '5', '"text"', '{}'])('%s gives the defaults', async (text) => {
    await storage.setRoutingPrefs(text);
    const prefs = await loadRoutingPrefs();
    expect(prefs).toEqual(DEFAULT_ROUTING_PREFS);
    // Changing a loaded list must not reach the shared defaults, or later loads would start with
    // this rule.
    prefs.customRules.push(custom('block', 'a.example'));
    expect((await loadRoutingPrefs()).customRules).toEqual([]);
  });

  test('lie over the defaults, member by member', async () => {
    await store({ defaultMode: 'direct', bypassCategoryIds: [], later: 1 });
    // An empty list replaces the default one instead of being merged with it, and a member this
    // code doesn't know is kept.
    const prefs = { ...DEFAULT_ROUTING_PREFS, defaultMode: 'direct', bypassCategoryIds: [], later: 1 };
    expect(await loadRoutingPrefs()).toEqual(prefs);
  });
});

describe('the hand-over to the engine', () => {
  test('of two at once, the engine keeps the newer choices', async () => {
    jest.useFakeTimers();
    // The first save takes 500 ms and the second is asked for at 100 ms. If both ran side by side,
    // the older choices would land last and overwrite the newer ones.
    simulated.vpn.controls.delayNext('saveRoutingRulesJSON', 500);
    const first = syncRoutingRulesToNative();
    await jest.advanceTimersByTimeAsync(100);
    await saveRoutingPrefs({ ...DEFAULT_ROUTING_PREFS, customRules: [custom('block', 'new.example')] });
    const second = syncRoutingRulesToNative();
    await jest.advanceTimersByTimeAsync(500);
    await Promise.all([first, second]);
    expect(received()).toContain('new.example');
  });

  test('tells of a refusal and goes on after it, and after an engine that never answers', async () => {
    simulated.vpn.controls.failNext('saveRoutingRulesJSON', new Error('disk full'));
    await expect(syncRoutingRulesToNative()).rejects.toThrow('disk full');
    jest.useFakeTimers();
    // The delay is over eleven days, so only a time limit in the hand-over itself can end the wait
    // within the ten seconds that pass below.
    simulated.vpn.controls.delayNext('saveRoutingRulesJSON', 10 ** 9);
    // The expectation is attached before the clock moves, so the rejection already has a handler
    // when it comes.
    const silent = expect(syncRoutingRulesToNative()).rejects.toThrow();
    // This one queues behind the silent call and must still get through once that has failed.
    const next = syncRoutingRulesToNative();
    await jest.advanceTimersByTimeAsync(10_000);
    await silent;
    await next;
    expect(received()).not.toBe('');
  });
});

test('counts the entries that go each way', () => {
  const rules = [
    { domain: ['a', 'b'], rule_set: ['c'], outbound: 'direct' },
    { ip_cidr: ['10.0.0.0/8'], outbound: 'proxy' },
    { geoip: ['ru'], outbound: 'block' },
    { domain: ['a', 'b', 'c'], outbound: 'total' },
    null,
  ];
  // Direct has 2 domains and 1 rule set. The geoip entry isn't counted, so block stays 0. An
  // outbound named 'total' is no way of its own: its 3 entries enter the sum just once, 3 + 1 + 3
  // = 7.
  expect(summarizeOverlay({ rules })).toEqual({ direct: 3, proxy: 1, block: 0, total: 7 });
  expect(summarizeOverlay(null)).toEqual({ direct: 0, proxy: 0, block: 0, total: 0 });
  expect(summarizeOverlay({ rules: 'none' }).total).toBe(0);
});
