/*
 * Runs parseRuleEntry over typed entries that must become a domain suffix, an address range or
 * null.
 */
import { parseRuleEntry } from './ruleEntry';

test.each([
  [' Example.COM ', 'example.com'],
  ['*.example.com', 'example.com'],
  ['пример.рф', 'пример.рф'],
  ['1.2.3.example', '1.2.3.example'],
])('%j is the domain %s', (text, domain) => {
  expect(parseRuleEntry(text)).toEqual({ domain_suffix: [domain] });
});

test.each([
  ['192.0.2.1', '192.0.2.1/32'],
  ['192.0.2.0/24', '192.0.2.0/24'],
  ['2001:DB8::1', '2001:db8::1/128'],
  ['::ffff:192.0.2.1', '::ffff:192.0.2.1/128'],
  ['fd00::/8', 'fd00::/8'],
])('%j is the range %s', (text, range) => {
  // The mapped address has dots too, but its colons make it count as 128 bits.
  expect(parseRuleEntry(text)).toEqual({ ip_cidr: [range] });
});

test.each([
  '',
  '  ',
  'example',
  '*.',
  'https://example.com/x',
  'example.com/x',
  'example.com:443',
  '192.0.2.1:80',
  'two words.example',
  'fd00::/',
])('%j is refused', (text) => {
  // "fd00::/" lacks its prefix length, and its slash rules out a domain.
  expect(parseRuleEntry(text)).toBeNull();
});
