import { isRefusedForGood, type ApiResult } from '@/api/result';
import { oncePerAccount } from './oncePerAccount';
import { normalizeRole } from '@/api/accountRecords';
import { asRecord } from '@/tools/jsonRecord';
import { saveOfflineSession } from '@/core/offlineSession';
import type { MobileMe, Subscription, SubscriptionAccess, User } from '@/core/records';
import { writeFlag } from '@/core/flags';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import {
  isUnboundGuest,
  NO_SUBSCRIPTION,
  persistVpnSubscriptionAccess,
  resolveSubscriptionAccess,
} from '@/core/subscription';
import { normalizeSubscription } from '@/core/subscriptionRecord';
import { isWithinLast } from '@/tools/dates';
import { quietly } from '@/tools/quietly';
import { readVpnAccess } from '@/vpn/gates';
import { removeEach } from './removeEach';
import { resolveGuestUi } from './roles';
import type { Session } from './session';
import { SIGNED_OUT } from './state';
import type { SessionActions } from './types';

const REFRESH_THROTTLE_MS = 10_000;
const ME_REFRESH_DELAY_MS = 10_000;

export interface AccountOperations extends Pick<
  SessionActions,
  'setCurrentDeviceIdLocal' | 'refreshSubscription' | 'applySubscriptionUpdate' | 'updateUser'
> {
  /** Asks about the account. Whoever asks while an answer is on its way shares that one. */
  readMe(): Promise<ApiResult<MobileMe>>;
  /** Shows it. What the service has just answered also says from here on whether the tunnel may run. */
  applySubscriptionToState(raw: unknown, options?: { isAnswer?: boolean }): Promise<SubscriptionAccess>;
  /** The one way an answer about the account reaches the state. */
  applyMobileMe(me: MobileMe, options?: { guestMode?: boolean }): Promise<SubscriptionAccess>;
  /** The same, for callers that don't know whether it is a guest. */
  applyMobileMeByUser(me: MobileMe): Promise<SubscriptionAccess>;
  /** The session epoch at which an account answer was last applied. */
  meEpoch(): number | null;
  scheduleMeRefresh(delayMs?: number): void;
  cancelMeRefresh(): void;
  refreshRoleFromMe(): Promise<void>;
  syncVlessConfigs(): Promise<void>;
  /** Keeps `setCurrentDeviceIdLocal` from storing this id. */
  rememberDeviceId(id: string): void;
  /** Forgets what is remembered about the account outside of the state; for every change of account. */
  forgetAccountMarkers(): void;
  /** Signs out this device alone, after a refused token refresh: without a request, and without touching the VPN. */
  signOutLocally(): Promise<void>;
  /**
   * Raises the session epoch before a guest follows an account that was signed out locally, so that nothing typed or
   * asked under it reaches the guest. `signOutLocally` leaves the epoch alone, for a sign-in that may be under way.
   */
  leaveEndedAccount(): void;
}

export function accountOperations(session: Session): AccountOperations {
  const { services, store } = session;
  let rememberedDeviceId: string | null = null;
  let appliedAtEpoch: number | null = null;
  let hasEndedLocally = false;
  let meTimer: ReturnType<typeof setTimeout> | null = null;
  let refresh: { generation: number; running: Promise<boolean> | null; succeededAt: number | null } = {
    generation: 0,
    running: null,
    succeededAt: null,
  };

  async function noteAccess(subscription: Subscription | null): Promise<void> {
    // Screens still read an account that is leaving, which would let it connect once more.
    if (session.isChanging()) return;
    // Where the device has no room for it, the access counts from memory.
    await quietly(() => persistVpnSubscriptionAccess(subscription ?? NO_SUBSCRIPTION));
  }

  async function rereadAccount(): Promise<void> {
    const same = session.sameAccount();
    const answer = await services.api.getMobileMe();
    if (!answer.success || !same()) return;
    // With access, a fresh server list is what a new or paying user waits for.
    if (resolveSubscriptionAccess(answer.data.subscription).canConnect) await session.syncVlessConfigs();
    else await session.applyMobileMe(answer.data);
  }

  return {
    readMe: oncePerAccount(() => services.api.getMobileMe()),

    async applySubscriptionToState(raw, { isAnswer = false } = {}) {
      const subscription = normalizeSubscription(raw);
      const access = resolveSubscriptionAccess(subscription);
      services.analytics.setUserStatus(access.status);
      session.set({ subscription, trialDaysLeft: access.daysLeft });
      if (isAnswer) await noteAccess(subscription);
      return access;
    },

    async applyMobileMe(me, { guestMode = false } = {}) {
      const same = session.sameAccount();
      appliedAtEpoch = storage.getSessionEpoch();
      const access = await session.applySubscriptionToState(me.subscription, { isAnswer: true });
      const subscription = normalizeSubscription(me.subscription);
      const user: User = me.user ?? { id: '', telegramId: null, name: `user${subscription?.id ?? ''}` };
      const storedRole = normalizeRole(await storage.getString(APP_STORAGE_KEYS.userRole));
      if (!same()) return access;

      const role = me.role ?? (storedRole === 'child' ? 'child' : 'unknown');
      const isGuestMode = resolveGuestUi(role, guestMode);
      await saveOfflineSession({ user, subscription });
      if (!same()) return access;

      session.set({
        user,
        isGuestMode,
        userRole: role,
        subscriptionOwner: me.owner ?? null,
        isAuthenticated: true,
      });
      // Started together: none of these writes may come after those of a sign-out that begins meanwhile.
      // One that fails changes nothing for this process, and the next one asks the service again.
      await Promise.allSettled([
        writeFlag(APP_STORAGE_KEYS.guestMode, isGuestMode),
        storage.setString(APP_STORAGE_KEYS.userRole, role),
        writeFlag(APP_STORAGE_KEYS.deviceRegistered, true),
        storage.setOnboardingCompleted(true),
        access.isTrial ? writeFlag(APP_STORAGE_KEYS.installationTrialUsed, true) : undefined,
      ]);
      return access;
    },

    applyMobileMeByUser: (me) => session.applyMobileMe(me, { guestMode: isUnboundGuest(me.user) }),

    meEpoch: () => appliedAtEpoch,

    scheduleMeRefresh(delayMs = ME_REFRESH_DELAY_MS) {
      session.cancelMeRefresh();
      const same = session.sameAccount();
      meTimer = setTimeout(() => {
        meTimer = null;
        // After a failure, the account is read again at the next occasion.
        if (same()) rereadAccount().catch(() => undefined);
      }, delayMs);
    },

    cancelMeRefresh() {
      if (meTimer) clearTimeout(meTimer);
      meTimer = null;
    },

    refreshSubscription({ force = false } = {}) {
      const mine = refresh;
      if (!force) {
        if (mine.running) return mine.running;
        if (mine.succeededAt !== null && isWithinLast(REFRESH_THROTTLE_MS, mine.succeededAt)) {
          return Promise.resolve(true);
        }
      }
      const generation = ++mine.generation;
      const same = session.sameAccount();
      const read = async (): Promise<boolean> => {
        const answer = await (force ? services.api.getMobileMe() : session.readMe());
        if (!same()) return false;
        // Whoever is overtaken by a newer reading waits for that one's answer.
        if (generation !== mine.generation) return mine.running ?? mine.succeededAt !== null;
        if (!answer.success) {
          const isRefused = answer.httpStatus === 403 || isRefusedForGood(answer);
          // It may be the service's own fault, which ends no access that is known to last.
          if (isRefused && (await readVpnAccess()) === 'unsure') await noteAccess(null);
          return false;
        }
        await session.applyMobileMeByUser(answer.data);
        mine.succeededAt = Date.now();
        return true;
      };
      const running = read()
        .catch(() => false)
        .finally(() => {
          if (mine.running === running) mine.running = null;
        });
      mine.running = running;
      return running;
    },

    applySubscriptionUpdate(patch) {
      const fields = asRecord(patch) ?? {};
      const flag = fields.autoRenew ?? fields.auto_renew;
      const autoRenew = typeof flag === 'boolean' ? flag : undefined;
      const renewalSummary = normalizeSubscription({ id: 'patch', ...fields })?.renewalSummary ?? null;
      const { subscription } = store.get();
      if (subscription && (autoRenew !== undefined || renewalSummary)) {
        const changes: Partial<Subscription> = {
          ...(autoRenew === undefined ? {} : { autoRenew }),
          ...(renewalSummary ? { renewalSummary } : {}),
        };
        session.set({ subscription: { ...subscription, ...changes } });
      }
      return autoRenew;
    },

    updateUser(next) {
      session.set({ user: typeof next === 'function' ? next(store.get().user) : next });
    },

    async refreshRoleFromMe() {
      // The home tab reads the account at a start too. If its answer is there, it has told the role.
      if (appliedAtEpoch === storage.getSessionEpoch()) return;
      const same = session.sameAccount();
      const answer = await session.readMe();
      if (!answer.success || !same()) return;
      const userRole = normalizeRole(answer.data.role);
      session.set({ userRole });
      await storage.setString(APP_STORAGE_KEYS.userRole, userRole).catch(() => undefined);
    },

    async syncVlessConfigs() {
      // The stored servers serve on; the catalogue refreshes itself again later.
      await services.catalogue.syncFromRemote().catch(() => undefined);
    },

    async setCurrentDeviceIdLocal(id) {
      session.set({ currentDeviceId: id });
      if (!id || id === rememberedDeviceId) return;
      rememberedDeviceId = id;
      await storage.setCurrentDeviceId(id);
    },

    rememberDeviceId(id) {
      rememberedDeviceId = id;
    },

    forgetAccountMarkers() {
      hasEndedLocally = false;
      rememberedDeviceId = null;
      appliedAtEpoch = null;
      refresh = { generation: 0, running: null, succeededAt: null };
    },

    async signOutLocally() {
      session.detachRunningWork();
      session.forgetAccountMarkers();
      hasEndedLocally = true;
      const same = session.sameAccount();
      session.set({ authHydrating: false });
      // The tokens are refused anyway: the device is signed out, whatever a store says.
      await Promise.allSettled([
        storage.clearAuth(),
        storage.setOnboardingCompleted(true),
        writeFlag(APP_STORAGE_KEYS.guestMode, false),
        removeEach([APP_STORAGE_KEYS.userRole, APP_STORAGE_KEYS.trialStart]),
      ]);
      if (same()) session.set({ ...SIGNED_OUT, isSessionEnded: true });
    },

    leaveEndedAccount() {
      if (hasEndedLocally) storage.invalidateSession();
      hasEndedLocally = false;
    },
  };
}
