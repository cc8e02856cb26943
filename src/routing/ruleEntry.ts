import type { RuleMatch } from './overlayTypes';

const IPV4 = /^\d{1,3}(\.\d{1,3}){3}(\/\d{1,2})?$/;
/** At least two colons: a host with a port has one. */
const IPV6 = /^(?=[^:]*:[^:]*:)[0-9a-f:.]+(\/\d+)?$/;

/** What a rule that the user types is about: a domain with all below it, or an address range; else null. */
export function parseRuleEntry(text: string): RuleMatch | null {
  const entry = text.trim().toLowerCase();
  if (IPV4.test(entry)) return { ip_cidr: [entry.includes('/') ? entry : `${entry}/32`] };
  if (IPV6.test(entry)) return { ip_cidr: [entry.includes('/') ? entry : `${entry}/128`] };
  const domain = entry.replace(/^\*\./, '');
  return domain.includes('.') && !/[:/\s]/.test(domain) ? { domain_suffix: [domain] } : null;
}
