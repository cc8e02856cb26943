import type { User } from '@/core/records';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';

type UserId = User['id'] | undefined;

/** For offers that come up by themselves: each user sees them once. */
export async function shouldShowOfferOnce(userId: UserId, offerId: string): Promise<boolean> {
  return (await storage.getString(keyOf(userId, offerId))) !== 'true';
}

export function markOfferShown(userId: UserId, offerId: string): Promise<void> {
  return storage.setString(keyOf(userId, offerId), 'true');
}

function keyOf(userId: UserId, offerId: string): string {
  return `${APP_STORAGE_KEYS.offerSeen}${offerId}:${userId || 'anonymous'}`;
}
