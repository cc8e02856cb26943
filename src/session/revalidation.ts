/*
 * Brings a restored session in line with the backend while the screens go on showing what the
 * device knows. Both questions, about a guest and about an account, run through settle: it runs
 * the asking step and, when that throws, the keeping step, provided the token is still usable. The
 * steps share a same() check made by session.sameAccount() before the first wait; after a wait it
 * tells whether the answer still belongs to the account on the screen. User and subscription come
 * from the backend first, then from the offline snapshot, then from the store, and from
 * placeholders last.
 */
import { normalizeRole } from '@/api/accountRecords';
import { loadOfflineSession } from '@/core/offlineSession';
import { fetchIsOnline } from '@/core/reachability';
import type { SessionRole, User } from '@/core/records';
import { readFlag } from '@/core/flags';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { normalizeSubscription } from '@/core/subscriptionRecord';
import { delay } from '@/tools/withTimeout';
import {
  UNKNOWN_ACCOUNT_USER,
  UNKNOWN_GUEST_USER,
  isPlaceholderSubscription,
  isPlaceholderUser,
  loadingSubscription,
} from './placeholders';
import type { Session } from './session';
import { hasUsableToken } from './tokenExpiry';

/**
 * Milliseconds between a used quick link and the follow-up reading of the account in
 * readAccountSoon.
 */
const QUICK_LINK_FOLLOW_UP_MS = 1200;

/** The quick link knows little: it serves only while nothing better does. */
export function shouldApplyQuickLinkSubscription(known: {
  hasKnownSubscription: boolean;
  meAlreadyApplied: boolean;
}): boolean {
  return !known.hasKnownSubscription && !known.meAlreadyApplied;
}

export interface Revalidation {
  /** True when the snapshot held a user or a subscription. */
  restoreSessionFromOfflineCache(): Promise<boolean>;
  /** Asks the backend about a restored guest. */
  checkAppUserStatus(): Promise<void>;
  /** Asks the backend about a restored account. */
  loadUserData(): Promise<void>;
}

/** A restored session keeps being shown until the backend client learns that the service has ended it. */
export function revalidation(session: Session): Revalidation {
  const { services, store } = session;

  async function askAboutGuest(same: () => boolean): Promise<void> {
    // Without an answer from the service the fallback role is 'unknown'; after a thrown fault
    // settle passes 'guest' instead.
    if (!(await fetchIsOnline())) return keepGuest(same, 'unknown');
    const answer = await session.readMe();
    if (!same()) return;
    if (answer.success) {
      const access = await session.applyMobileMe(answer.data);
      // Applying the answer takes time, so the account is compared again before a refresh is
      // scheduled for it.
      if (access.hasAccess && same()) session.scheduleMeRefresh();
      return;
    }
    await keepGuest(same, 'unknown');
  }

  async function keepGuest(same: () => boolean, fallbackRole: SessionRole): Promise<void> {
    // This runs before the check below because it compares the account itself before it writes.
    const restored = await session.restoreSessionFromOfflineCache();
    const isGuestMode = await readFlag(APP_STORAGE_KEYS.guestMode);
    const storedRole = await storage.getString(APP_STORAGE_KEYS.userRole);
    if (!same()) return;
    if (restored) {
      session.set({ isGuestMode, userRole: normalizeRole(storedRole, fallbackRole), isAuthenticated: true });
      return;
    }
    const { subscription } = store.get();
    // A placeholder counts as nothing known; it is replaced by the loading one, so the screens
    // don't take it for a real plan.
    const isKnown = subscription && !isPlaceholderSubscription(subscription);
    session.set({
      isGuestMode: true,
      userRole: normalizeRole(storedRole, 'guest'),
      user: knownUser() ?? UNKNOWN_GUEST_USER,
      subscription: isKnown ? subscription : loadingSubscription(false),
      isAuthenticated: true,
    });
  }

  async function askAboutAccount(same: () => boolean): Promise<void> {
    if (!(await fetchIsOnline())) return keepAccount(same);
    // Taken before the requests go out. If session.meEpoch() equals it afterwards, a full account
    // answer was applied in this same epoch, and the poorer quick link must not cover it.
    const epoch = storage.getSessionEpoch();
    const [user, link] = await Promise.all([services.api.getUser(), services.api.getSubscriptionQuickLink()]);
    if (!same()) return;
    const snapshot = await loadOfflineSession();
    if (!same()) return;
    // A failed user request is no fault here: the snapshot's user steps in, then a real user from
    // the store, then the placeholder.
    const account = user.success ? user.data : snapshot?.user;
    session.set({ user: account ?? knownUser() ?? UNKNOWN_ACCOUNT_USER });

    if (link.success) {
      const known = {
        hasKnownSubscription: Boolean(snapshot?.subscription),
        meAlreadyApplied: session.meEpoch() === epoch,
      };
      if (shouldApplyQuickLinkSubscription(known)) {
        // The link carries little more than an id and an expiry date, so the record is built as
        // inactive, with no trial and no devices, until a full reading replaces it.
        const subscription = normalizeSubscription({
          id: link.data.user_id,
          telegramId: (user.success && user.data.telegramId) || 'user',
          isActive: false,
          isTrial: false,
          expiresAt: link.data.expires_at,
          createdAt: new Date().toISOString(),
          deviceCount: 0,
        });
        await session.applySubscriptionToState(subscription);
      }
      await session.refreshRoleFromMe();
      // The next reading of the account tries again.
      readAccountSoon(same).catch(() => undefined);
    } else {
      await session.restoreSessionFromOfflineCache();
      readRole();
    }
    if (!same()) return;
    session.set({ isAuthenticated: true, authHydrating: false });
    services.scheduleSubscriptionRefresh();
    session.scheduleMeRefresh();
  }

  async function readAccountSoon(same: () => boolean): Promise<void> {
    // The account can change during this pause, hence the check before the request and another one
    // after it.
    await delay(QUICK_LINK_FOLLOW_UP_MS);
    if (!same()) return;
    const answer = await services.api.getMobileMe();
    if (answer.success && same()) await session.applyMobileMeByUser(answer.data);
  }

  async function keepAccount(same: () => boolean): Promise<void> {
    await session.restoreSessionFromOfflineCache();
    if (!same()) return;
    session.set({ isAuthenticated: true, user: knownUser() ?? UNKNOWN_ACCOUNT_USER });
    readRole();
  }

  /** Not waited for: without a network it takes seconds to fail, and the screens have what the device knows. */
  function readRole(): void {
    session.refreshRoleFromMe().catch(() => undefined);
  }

  function knownUser(): User | null {
    const { user } = store.get();
    return user && !isPlaceholderUser(user) ? user : null;
  }

  /** A fault on this device is no reason to sign out while the token is good. */
  async function settle(
    ask: (same: () => boolean) => Promise<void>,
    keep: (same: () => boolean) => Promise<void>,
  ): Promise<void> {
    // Made before ask starts, so one check covers the whole run, including the fallback after a
    // fault.
    const same = session.sameAccount();
    try {
      await ask(same);
    } catch {
      const usable = await hasUsableToken();
      if (!same()) return;
      if (usable) await keep(same);
      else session.set({ isAuthenticated: false });
    }
    // Reached after success, fallback and sign-out alike, so the start can't stay in its loading
    // state; another account's flag is left alone.
    if (same()) session.set({ authHydrating: false });
  }

  return {
    async restoreSessionFromOfflineCache() {
      const same = session.sameAccount();
      const snapshot = await loadOfflineSession();
      // A snapshot with just one of the two parts counts as restored; false means that it held
      // neither or that the account changed during the read.
      if (!same() || !(snapshot?.user || snapshot?.subscription)) return false;
      const { user, subscription } = snapshot;
      if (user) session.set({ user });
      if (subscription) await session.applySubscriptionToState(subscription);
      return true;
    },

    checkAppUserStatus: () => settle(askAboutGuest, (same) => keepGuest(same, 'guest')),

    loadUserData: () => settle(askAboutAccount, keepAccount),
  };
}
