import { APP_CONFIG } from '@/core/config';
import { URL_SCHEME } from '@/core/constants';
import type { TextKey } from '@/i18n/textKey';

/** What pairs a TV with an account: public, unlike the secret that only the TV knows. */
const CHALLENGE = /^[0-9a-f]{32}$/;

const WEB_LINK = `${APP_CONFIG.websiteUrl}/tv-pair#`;
const LINKS = [`${URL_SCHEME}://tv-pair?challenge=`, WEB_LINK];

/** The challenge in the link of a TV's QR code; null for every other link. */
export function parseTvPairingLink(link: string): string | null {
  const start = LINKS.find((one) => link.startsWith(one));
  const challenge = start === undefined ? '' : link.slice(start.length);
  return CHALLENGE.test(challenge) ? challenge : null;
}

/** What the QR code says: any phone's camera can open it. */
export function tvPairingUrl(challenge: string): string | null {
  return CHALLENGE.test(challenge) ? WEB_LINK + challenge : null;
}

/** Stands on both screens, so that the owner sees that the link is that of the own TV. */
export function tvPairingVerificationCode(challenge: string): string {
  return challenge.slice(-4).toUpperCase();
}

const REFUSALS: ReadonlyMap<string | undefined, TextKey> = new Map([
  ['pairing_expired', 'tv.pairingExpired'],
  ['pairing_already_approved', 'tv.pairingAlreadyApproved'],
  ['subscription_inactive', 'tv.paidSubscriptionRequired'],
  ['device_limit_exceeded', 'tv.slotsFull'],
  ['pairing_owner_required', 'tv.ownerRequired'],
]);

/** The text for a refusal of the service, by its code. */
export function tvPairingErrorKey(code?: string): TextKey {
  return REFUSALS.get(code) ?? 'tv.qrUnavailable';
}
