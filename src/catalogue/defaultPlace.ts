import type { Location, Subscription, SubscriptionAccess } from '@/core/records';

const SWEDEN = 'se';

/** Where an account starts, and all that a free one may choose: a location id or a country code, in lower case. */
export function defaultPlaceOf(subscription: Pick<Subscription, 'defaultLocationId'> | null): string {
  return (subscription?.defaultLocationId || SWEDEN).toLowerCase();
}

export function areOthersLocked({ isFreeTier, hasAccess }: SubscriptionAccess): boolean {
  return isFreeTier && !hasAccess;
}

export function isAtPlace(location: Location, place: string): boolean {
  return location.id.toLowerCase() === place || location.countryCode?.toLowerCase() === place;
}
