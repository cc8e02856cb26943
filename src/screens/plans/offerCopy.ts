/*
 * Picks the three text keys of an offer, first by its exact id, then by an id prefix, then by the
 * context the user came from, with the annual texts as the fallback.
 */
import type { TextKey, TextPart } from '@/i18n/textKey';

interface OfferCopy {
  eyebrow: TextKey;
  title: TextKey;
  body: TextKey;
}

/**
 * The name yields two keys, 'intro' giving growth.introTitle and growth.introBody; the eyebrow is
 * passed whole.
 */
const copy = (eyebrow: TextPart<'growth.'>, name: TextPart<'growth.', 'Title'>): OfferCopy => ({
  eyebrow: `growth.${eyebrow}`,
  title: `growth.${name}Title`,
  body: `growth.${name}Body`,
});

const BY_OFFER = new Map([
  ['intro_year', copy('introEyebrow', 'intro')],
  ['streak_year', copy('streakEyebrow', 'streak')],
  ['upgrade_year', copy('upgradeEyebrow', 'upgrade')],
  ['addon_3gb', copy('trafficEyebrow', 'addon')],
]);

/** The texts that fit an offer and why the user came; what the offer is goes first. */
export function offerCopy(offerId: string, context: string): OfferCopy {
  const own = BY_OFFER.get(offerId);
  if (own) return own;
  if (offerId.startsWith('post_trial')) return copy('personalEyebrow', 'return');
  if (context === 'locked_location') return copy('premiumLocation', 'location');
  // A substring match, so 'traffic_limit' and 'traffic_milestone' share these texts.
  if (context.includes('traffic')) return copy('unlimitedEyebrow', 'unlimited');
  if (context === 'session_cap') return copy('sessionEyebrow', 'session');
  return copy('premiumEyebrow', 'annual');
}
