/*
 * Keeps a flag for each pair of offer and user; reading it doesn't set it, so an offer comes up
 * again until it is marked.
 */
import type { User } from '@/core/records';
import { readFlag, writeFlag } from '@/core/flags';
import { APP_STORAGE_KEYS } from '@/core/storageKeys';

type UserId = User['id'] | undefined;

/** For offers that come up by themselves: each user sees them once. */
export async function shouldShowOfferOnce(userId: UserId, offerId: string): Promise<boolean> {
  return !(await readFlag(keyOf(userId, offerId)));
}

export function markOfferShown(userId: UserId, offerId: string): Promise<void> {
  return writeFlag(keyOf(userId, offerId), true);
}

/**
 * Everybody without an id shares "anonymous", so one such view counts for all.
 */
function keyOf(userId: UserId, offerId: string): string {
  return `${APP_STORAGE_KEYS.offerSeen}${offerId}:${userId || 'anonymous'}`;
}
