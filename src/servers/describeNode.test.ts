/*
 * Checks the whole description of a server URI, with a port left out, a broken percent escape, a
 * query-like fragment and a protocol that yields no nodeId.
 */
import { describeNode } from './describeNode';

it.each([
  ['vless://u@h.example:8443?type=ws&security=tls#DE', 'h.example:8443', 'ws', 'tls'],
  ['vless://u@[2001:db8::1]?security=100%&type=x%2Fy', '2001:db8::1:443', 'x/y', '100%'],
  ['vless://u@h.example#what?type=ws', 'h.example:443', '', ''],
  ['hysteria2://p@h.example:443?type=udp', '', 'udp', ''],
  ['', '', '', ''],
])('describes %s', (uri, nodeId, transport, security) => {
  expect(describeNode(uri)).toEqual({ nodeId, transport, security });
});
