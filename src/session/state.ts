/*
 * Defines the state that the session store starts from, and a way to watch that store with the
 * previous state at hand.
 */
import type { Store } from '@/tools/store';
import type { SessionState } from './types';

/** What a device without a session shows. */
export const SIGNED_OUT = {
  user: null,
  subscription: null,
  isAuthenticated: false,
  isGuestMode: false,
  isSessionEnded: false,
  guestAwaits: null,
  userRole: 'unknown',
  subscriptionOwner: null,
  trialDaysLeft: 0,
} satisfies Partial<SessionState>;

/**
 * Signed out, yet with `authHydrating` on: at this point it is still open whether a stored session
 * exists.
 */
export const INITIAL_STATE: SessionState = {
  ...SIGNED_OUT,
  awaitedSignIn: null,
  isLoading: false,
  authHydrating: true,
  initialSubscriptionSyncPending: true,
  currentDeviceId: null,
  deviceLimitBlocker: null,
  deviceSlotChecking: false,
};

/** Calls back after each change, with the state before it. */
export function onChange(
  store: Store<SessionState>,
  listener: (state: SessionState, before: SessionState) => void,
): () => void {
  let seen = store.get();
  return store.subscribe(() => {
    const before = seen;
    // Moved on before the listener runs, so that a listener which changes the store itself gets
    // the right `before` in the nested call.
    seen = store.get();
    if (seen !== before) listener(seen, before);
  });
}
