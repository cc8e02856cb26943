import type { Subscription, User } from '@/core/records';
import type { SessionState } from './types';

/**
 * What stands in the state while nothing better is known. Placeholders never leave it: stored, they would
 * come back at the next start as if they were the account.
 */
export const LOADING_USER: User = { id: '', name: 'Загрузка…', telegramId: null };
export const UNKNOWN_ACCOUNT_USER: User = { id: '', name: 'Пользователь', telegramId: 'user' };
export const UNKNOWN_GUEST_USER: User = { id: '', name: 'user', telegramId: null };

const LOADING_ID = 'pending';
const NO_TRIAL_ID = 'guest-trial-unavailable';

export function loadingSubscription(isTrial: boolean): Subscription {
  return { ...emptySubscription(), id: LOADING_ID, telegramId: 'pending', isTrial, is_trial: isTrial };
}

export function unavailableTrialSubscription(): Subscription {
  return { ...emptySubscription(), id: NO_TRIAL_ID, telegramId: 'guest', maxDevices: 1 };
}

export function isPlaceholderUser(user: User): boolean {
  return user.id === '' || user.id === undefined;
}

/** The given parts of an account as they may be kept: undefined in place of a placeholder. */
export function withoutPlaceholders({
  user,
  subscription,
}: Partial<Pick<SessionState, 'user' | 'subscription'>>) {
  return {
    user: user && isPlaceholderUser(user) ? undefined : user,
    subscription: subscription && isPlaceholderSubscription(subscription) ? undefined : subscription,
  };
}

export function isPlaceholderSubscription(subscription: Subscription): boolean {
  return subscription.id === LOADING_ID || subscription.id === NO_TRIAL_ID;
}

/** No subscription was stored, and the first reading of the account since the start hasn't ended yet. */
export function isAccountUnknown({
  initialSubscriptionSyncPending,
  subscription,
}: Pick<SessionState, 'initialSubscriptionSyncPending' | 'subscription'>): boolean {
  return initialSubscriptionSyncPending && (!subscription || isPlaceholderSubscription(subscription));
}

function emptySubscription(): Subscription {
  const now = new Date().toISOString();
  return {
    id: '',
    telegramId: null,
    isActive: false,
    is_active: false,
    isTrial: false,
    is_trial: false,
    expiresAt: now,
    expires_at: now,
    trialStartedAt: null,
    trial_started_at: null,
    trialEndsAt: null,
    trial_ends_at: null,
    daysLeft: 0,
    days_left: 0,
    renewalSummary: null,
    autoRenew: false,
    createdAt: now,
    deviceCount: 0,
    maxDevices: 5,
  };
}
