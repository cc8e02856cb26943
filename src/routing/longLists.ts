import type { Outbound, OverlayRule } from './overlayTypes';

const MAX_ENTRIES = 500;

/** The engine gets a long list of hosts as several rules of a bearable size. */
export function rulesForHosts(
  matcher: 'domain' | 'domain_suffix',
  hosts: readonly string[],
  outbound: Outbound,
): OverlayRule[] {
  const rules: OverlayRule[] = [];
  for (let start = 0; start < hosts.length; start += MAX_ENTRIES) {
    const piece = hosts.slice(start, start + MAX_ENTRIES);
    rules.push(matcher === 'domain' ? { domain: piece, outbound } : { domain_suffix: piece, outbound });
  }
  return rules;
}
