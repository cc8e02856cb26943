import { backendForTests, signInAsOwner } from '@/api/testBackend';
import { saveOfflineSession } from '@/core/offlineSession';
import type { User } from '@/core/records';
import { storage } from '@/core/storage';
import type { PurchaseRequest } from './purchaseRequests';

/** What the checkout screen asks for. */
export const ORDER: PurchaseRequest = {
  tariffId: 'month',
  amountRub: 399,
  rateId: 2,
  devices: 5,
  autoRenew: true,
  checkoutMode: 'hosted',
};

/** Signs an owner in as the session does; the result is the account's id. */
export async function enterAs(email: string): Promise<string> {
  storage.invalidateSession();
  const answer = await signInAsOwner(email);
  const user = answer.user as User;
  await saveOfflineSession({ user });
  return String(user.id);
}

/** The backend with a count of what it has been asked to create and what has been charged. */
export function shopForTests() {
  const backend = backendForTests();
  return Object.assign(Object.create(backend) as typeof backend, {
    payments: () => [...backend.state.commerce.payments.values()],
    charges: () => [...backend.state.commerce.payments.values()].filter(({ paidAt }) => paidAt !== null),
  });
}
