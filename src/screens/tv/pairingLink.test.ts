/*
 * Checks how a pairing challenge goes into a link and back out of it, which four characters people
 * compare, and which text a refusal code gets.
 */
import {
  parseTvPairingLink,
  tvPairingErrorKey,
  tvPairingUrl,
  tvPairingVerificationCode,
} from './pairingLink';
import { drawQr } from './QrImage';

const CHALLENGE = '0123456789abcdef0123456789ab0c7e';
const APP_LINK = `zavoruzazu://tv-pair?challenge=${CHALLENGE}`;
const WEB_LINK = `https://corvath.example/tv-pair#${CHALLENGE}`;

// The prefix must match exactly and the whole rest must be 32 lower-case hex digits, so an added
// &x=1, one digit more or less, and even a line break at the end give null.
test.each([
  [APP_LINK, CHALLENGE],
  [WEB_LINK, CHALLENGE],
  [`${APP_LINK}&x=1`, null],
  [`${APP_LINK}\n`, null],
  [` ${APP_LINK}`, null],
  [APP_LINK.slice(0, -1), null],
  [`${APP_LINK}0`, null],
  [APP_LINK.replace('abcdef', 'ABCDEF'), null],
  [APP_LINK.replace('tv-pair?', 'tv-pair/?'), null],
  [WEB_LINK.replace('#', '?challenge='), null],
  [WEB_LINK.replace('https', 'http'), null],
  [WEB_LINK.replace('tv-pair', 'tv'), null],
  ['', null],
])('%j pairs with %j', (link, challenge) => expect(parseTvPairingLink(link)).toBe(challenge));

test('the QR code holds the link that a camera can open, and the letters of both screens', () => {
  expect(tvPairingUrl(CHALLENGE)).toBe(WEB_LINK);
  expect(tvPairingUrl(CHALLENGE.replace('a', 'G'))).toBeNull();
  expect(tvPairingVerificationCode(CHALLENGE)).toBe('0C7E');
  const { path, side } = drawQr(WEB_LINK);
  // The path starts at 4 4, after a margin of four; with the same margin opposite, 45 leaves 37
  // modules a side.
  expect(side).toBe(45);
  expect(path).toMatch(/^M4 4h1v1h-1zM5 4h1v1h-1z/);
});

test('a refusal without a text of its own is a passing one', () => {
  expect(['pairing_owner_required', 'rate_limited', undefined].map(tvPairingErrorKey)).toEqual([
    'tv.ownerRequired',
    'tv.qrUnavailable',
    'tv.qrUnavailable',
  ]);
});
