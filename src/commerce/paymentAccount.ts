import { api } from '@/api/transport';
import { storage } from '@/core/storage';

/** Who pays. Work that awaits asks `isCurrent` before it goes on. */
export interface PaymentAccount {
  ownerId: string;
  /** Nobody has signed in or out since. */
  isSameSession(): boolean;
  /** Still signed in, without a sign-out in between; a renewed access token changes nothing. */
  isCurrent(): Promise<boolean>;
}

/** Null while nobody is signed in. */
export async function paymentAccount(): Promise<PaymentAccount | null> {
  const isSameSession = storage.sameSession();
  const [ownerId, token] = await Promise.all([storage.getAccountId(), storage.getAuthToken()]);
  if (!ownerId || !token) return null;
  return {
    ownerId,
    isSameSession,
    async isCurrent() {
      const [ownerNow, tokenNow] = await Promise.all([storage.getAccountId(), storage.getAuthToken()]);
      const isSameSignIn = Boolean(tokenNow) && api.isSameSignIn(token, tokenNow!);
      return ownerNow === ownerId && isSameSignIn && isSameSession();
    },
  };
}
