/** Names that callers may still use, and what they are called today. */
export const CANONICAL_EVENT_NAMES: ReadonlyMap<string, string> = new Map([
  ['app_opened_first_time', 'first_open'],
  ['vpn_connect_success', 'connect'],
  ['vpn_session_ended', 'disconnect'],
  ['trial_started_after_connect', 'trial_start'],
  ['guest_trial_started', 'trial_start'],
  ['plans_viewed', 'paywall_view'],
  ['soft_paywall_viewed', 'paywall_view'],
  ['checkout_started', 'purchase_start'],
  ['payment_succeeded', 'purchase_success'],
  ['payment_failed', 'purchase_failed'],
]);

/** Older names under which the backend's reports still look for a copy of an event. */
export const LEGACY_EVENT_ALIASES: ReadonlyMap<string, readonly string[]> = new Map([
  ['first_open', ['app_opened_first_time']],
  ['connect', ['vpn_connect_success']],
  ['disconnect', ['vpn_session_ended']],
  ['trial_start', ['trial_started_after_connect']],
  ['paywall_view', ['plans_viewed']],
  ['purchase_start', ['checkout_started']],
  ['purchase_success', ['payment_succeeded']],
  ['purchase_failed', ['payment_failed']],
]);

/** What an event is recorded as, and the names of the copies that go with it. */
export function recordedNames(given: string): { name: string; copies: string[] } {
  const name = CANONICAL_EVENT_NAMES.get(given) ?? given;
  const aliases = LEGACY_EVENT_ALIASES.get(name) ?? [];
  return { name, copies: aliases.filter((alias) => alias !== name && alias !== given) };
}
