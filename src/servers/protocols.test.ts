/*
 * Checks what the app makes of a server URI: its kind and transport, whether the engine accepts
 * it, and the text shown for a refusal. Each row of the table goes through the parser and both
 * verdict functions, which must agree. The texts depend on the current language, so that is part
 * of the setup.
 */
import { i18n } from '@/i18n/i18n';
import {
  isConnectAllowed,
  isProtocolSupportedByMobileEngine,
  parseProtocolProfile,
  protocolSupportErrorMessage,
} from './protocols';

// The last test switches to Russian; without this reset the English texts would depend on test
// order.
beforeEach(() => i18n.changeLanguage('en'));

const UNKNOWN = 'Unknown or unsupported node protocol.';
const TRANSPORT =
  'This location is unavailable in your current app version. Pick another one or update Corvath.';

// In the query the first exact "type" counts: "mytype" is skipped, and so is the one inside
// "path=/a?type=h2". An empty value means tcp.
test.each([
  ['vless://u@h:1', 'vless-tcp', 'tcp', undefined],
  ['vless://u@h:1?type=#x', 'vless-tcp', 'tcp', undefined],
  [' vless://u@h:1?a=b&type=raw', 'vless-tcp', 'tcp', undefined],
  ['vless://u@h:1?type=SplitHTTP&type=h2', 'vless-xhttp', 'splithttp', undefined],
  ['vless://u@h:1?mytype=h2&type=%77s', 'vless-ws', 'ws', undefined],
  ['vless://u@h:1?path=/a?type=h2&type=grpc', 'vless-grpc', 'grpc', undefined],
  ['vless://u@h:1?security=tls#?type=h2', 'vless-tcp', 'tcp', undefined],
  ['vless://u@h:1?type=h2', 'vless-http', 'h2', TRANSPORT],
  ['vless://u@h:1?type=httpupgrade', 'vless-httpupgrade', 'httpupgrade', TRANSPORT],
  ['vless://u@h:1?type=constructor', 'unknown', 'constructor', UNKNOWN],
  ['VLESS://u@h:1', 'unknown', 'tcp', UNKNOWN],
  ['hy2://u@h:1', 'hysteria2', 'hysteria2', 'Hysteria2 protocol is not yet available on mobile.'],
  ['tuic://u@h:1', 'tuic', 'tuic', 'TUIC protocol is not yet available on mobile.'],
])('judges %s', (uri, kind, transport, reason) => {
  expect(parseProtocolProfile(uri)).toMatchObject({ kind, transport });
  expect(isProtocolSupportedByMobileEngine(uri)).toEqual({
    supported: !reason,
    kind,
    ...(reason ? { reason } : {}),
  });
  expect(isConnectAllowed(uri)).toMatchObject({ engine: 'xray', protocolKind: kind, allowed: !reason });
});

test('reads what else the URI says about the connection', () => {
  // A plus sign becomes a space, while the invalid escape %zz stays as written.
  expect(parseProtocolProfile('vless://u@h?security=REALITY&flow=xtls+x%zz&type=grpc')).toEqual({
    kind: 'vless-grpc',
    transport: 'grpc',
    security: 'reality',
    flow: 'xtls x%zz',
    hasReality: true,
  });
  expect(parseProtocolProfile('vless://u@h')).toMatchObject({ security: 'none', hasReality: false });
});

test('explains a refusal in the language of the moment', async () => {
  expect(protocolSupportErrorMessage('vless://u@h')).toBe('');
  expect(protocolSupportErrorMessage('tuic://u@h')).toBe(
    'This location: TUIC protocol is not yet available on mobile.',
  );
  await i18n.changeLanguage('ru');
  // The given name replaces the generic "This location".
  expect(protocolSupportErrorMessage('tuic://u@h', 'Рига')).toMatch(/^«Рига»: .*TUIC/);
});
