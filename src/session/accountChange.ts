import { getDeviceId } from '@/core/identity';
import { clearOfflineSession, saveOfflineSession } from '@/core/offlineSession';
import {
  SUBSCRIPTION_QUERY_KEY,
  USER_QUERY_KEY,
  queryClient,
  reviveMountedQueries,
  wipeQueryCache,
} from '@/core/queryClient';
import { storage } from '@/core/storage';
import {
  isUnboundGuest,
  normalizeSubscription,
  persistVpnSubscriptionAccess,
  resolveSubscriptionAccess,
} from '@/core/subscription';
import {
  INSTALLATION_TRIAL_USED_KEY,
  PENDING_TRIAL_AFTER_AUTH_KEY,
  SESSION_KEYS,
  removeEach,
  writeFlag,
} from './flags';
import { messageOf } from './messageOf';
import { entryRole } from './roles';
import type { Session } from './session';
import { SIGNED_OUT } from './state';
import type { SessionActions } from './types';

const FOLLOW_UP_DELAY_MS = 1500;

/** The backend id of the device under the previous account, and what was chosen or received for it. */
const PREVIOUS_DEVICE_KEYS = [
  '@corvath:active_device_id',
  '@corvath:current_device_id',
  '@corvath:subscription_routing_overlay_v1',
  '@corvath:protection_baseline_v1',
  '@corvath:selected_location',
  '@corvath:streak',
];
/** Falls back to this entry when it looks for the device's backend id, and must not find the previous one. */
const DEVICE_ID_KEY = '@corvath:device_id';

export interface AccountChange extends Pick<SessionActions, 'signInWithBackendSession' | 'logout'> {
  /** The server list, the subscription, the snapshot and the cached answers of whoever was here before. */
  clearAccountData(): Promise<void>;
}

export function accountChange(session: Session): AccountChange {
  const { services } = session;
  let loggingOut = false;

  /**
   * Raised first of all, so that whatever still runs for the previous account drops its results.
   * The result tells whether another sign-in or logout has begun since.
   */
  async function beginChange(): Promise<() => boolean> {
    storage.invalidateSession();
    const epoch = storage.getSessionEpoch();
    session.forgetAccountMarkers();
    await ignoring(() => queryClient.cancelQueries());
    return () => epoch !== storage.getSessionEpoch();
  }

  async function wipePreviousAccount(): Promise<void> {
    await ignoring(services.clearPresencePulse);
    await storage.clearAuth();
    await session.clearAccountData();
    await removeEach(PREVIOUS_DEVICE_KEYS);
    await ignoring(async () => storage.setString(DEVICE_ID_KEY, await getDeviceId()));
    await storage.clearAuth();
  }

  async function leave(overtaken: () => boolean): Promise<void> {
    services.analytics.trackNow('logout_started');
    session.set({ isLoading: false, authHydrating: false });
    try {
      await services.vpn.disconnect();
    } catch (error) {
      services.analytics.trackNow(
        'logout_vpn_disconnect_failed',
        { reason: messageOf(error) },
        { status: 'failed', severity: 'warning' },
      );
    }
    await ignoring(() => persistVpnSubscriptionAccess(null));
    await ignoring(services.clearPresencePulse);
    await ignoring(services.unregisterPushOnLogout);
    if (overtaken()) return;
    await session.clearAccountData();
    // Still with the old token: the backend ends the session that it belongs to.
    await services.api.logoutCurrentSession();
    if (overtaken()) return;

    await storage.clearAuth();
    await storage.setOnboardingCompleted(true);
    await writeFlag(SESSION_KEYS.guestMode, false);
    await removeEach([
      SESSION_KEYS.userRole,
      SESSION_KEYS.trialStart,
      SESSION_KEYS.identityPending,
      PENDING_TRIAL_AFTER_AUTH_KEY,
    ]);
    // A screen that was drawn meanwhile may have asked for the old account's data once more.
    await wipeQueryCache();
    if (overtaken()) return;
    showSignedOut();
    services.analytics.trackNow('logout_succeeded', {}, { status: 'success' });
  }

  /** Reaches the signed-out state whatever else fails. */
  async function leaveByForce(overtaken: () => boolean): Promise<void> {
    const steps = [
      () => services.vpn.disconnect(),
      () => persistVpnSubscriptionAccess(null),
      services.clearPresencePulse,
      services.unregisterPushOnLogout,
      () => storage.clearAuth(),
      () => storage.clearSubscriptionBundle(),
      clearOfflineSession,
      wipeQueryCache,
      () => storage.setOnboardingCompleted(true),
    ];
    for (const step of steps) {
      if (overtaken()) return;
      await ignoring(step);
    }
    if (!overtaken()) showSignedOut();
  }

  function showSignedOut(): void {
    session.forgetDeviceSlot();
    session.forgetAccountMarkers();
    session.set({
      ...SIGNED_OUT,
      deviceLimitBlocker: null,
      deviceSlotChecking: false,
      isLoading: false,
      authHydrating: false,
    });
  }

  return {
    async signInWithBackendSession(accessToken, givenUser, rawSubscription, options = {}) {
      const user = givenUser ?? null;
      const token = accessToken?.trim();
      if (!token) throw new Error('The sign-in answer has no access token');

      const overtaken = await beginChange();
      const giveWay = () => {
        if (overtaken()) throw new Error('Session changed');
      };
      await services.vpn.disconnect();
      await persistVpnSubscriptionAccess(null);
      giveWay();

      let entered = false;
      try {
        await wipePreviousAccount();
        giveWay();

        const subscription = normalizeSubscription(rawSubscription);
        const access = resolveSubscriptionAccess(subscription);
        const isBound = !isUnboundGuest(user);
        const isGuestMode = !isBound && options.guestMode === true;
        const role = entryRole(options.role, isGuestMode);

        await storage.setAuthToken(token);
        await storage.remove(SESSION_KEYS.identityPending);
        if (options.refreshToken) await storage.setRefreshToken(options.refreshToken);
        await writeFlag(SESSION_KEYS.guestMode, isGuestMode);
        await storage.setString(SESSION_KEYS.userRole, role);
        if (!isGuestMode) await storage.remove(SESSION_KEYS.trialStart);
        await storage.remove(PENDING_TRIAL_AFTER_AUTH_KEY);
        if (access.isTrial) await writeFlag(INSTALLATION_TRIAL_USED_KEY, true);
        if (isBound || isGuestMode) await writeFlag(SESSION_KEYS.deviceRegistered, true);
        await saveOfflineSession({ user, subscription });
        await persistVpnSubscriptionAccess(subscription);
        // A screen that was drawn meanwhile may have asked without a token.
        await wipeQueryCache();
        giveWay();

        // Without an await from here on: nobody sees one account's user under the other's role.
        queryClient.setQueryData(USER_QUERY_KEY, user);
        queryClient.setQueryData(SUBSCRIPTION_QUERY_KEY, subscription);
        const needsSlot = role === 'owner' && access.canConnect && Boolean(user?.id);
        if (needsSlot) {
          void session.runDeviceSlotCheck({
            key: String(user?.id),
            role,
            isGuest: false,
            hasVpnAccess: true,
            fallbackLimit: subscription?.maxDevices ?? subscription?.devicesLimit ?? null,
            blocking: true,
          });
        }
        session.set({
          user,
          subscription,
          trialDaysLeft: access.daysLeft,
          isGuestMode,
          userRole: role,
          subscriptionOwner: null,
          deviceLimitBlocker: null,
          deviceSlotChecking: needsSlot,
          isAuthenticated: true,
          authHydrating: false,
          isLoading: false,
        });
        entered = true;

        services.analytics.trackNow(
          'auth_succeeded',
          {
            method: options.guestMode ? 'guest_session' : 'backend_session',
            user_id: user?.id,
            role,
            guest_mode: isGuestMode,
          },
          { status: 'success' },
        );
        await ignoring(() => storage.setOnboardingCompleted(true));
        services.scheduleSubscriptionRefresh();
        if (access.hasAccess) session.scheduleMeRefresh(FOLLOW_UP_DELAY_MS);
      } finally {
        // The previous session is gone; without a new one the device is signed out.
        if (!entered && !overtaken()) showSignedOut();
        reviveMountedQueries();
      }
    },

    async logout() {
      if (loggingOut) return;
      loggingOut = true;
      try {
        const overtaken = await beginChange();
        try {
          await leave(overtaken);
        } catch (error) {
          services.analytics.trackNow(
            'logout_failed',
            { reason: messageOf(error) },
            { status: 'failed', errorCode: 'LOGOUT_FAILED', severity: 'warning' },
          );
          await leaveByForce(overtaken);
        }
      } finally {
        loggingOut = false;
        reviveMountedQueries();
      }
    },

    async clearAccountData() {
      await services.catalogue.clearCache();
      await storage.clearSubscriptionBundle();
      await clearOfflineSession();
      await wipeQueryCache();
    },
  };
}

async function ignoring(step: () => unknown): Promise<void> {
  try {
    await step();
  } catch {
    // A change of account goes on: what this step left behind is worth less than the change.
  }
}
