import { readFlag, writeFlag } from '@/core/flags';
import { api } from '@/api/transport';
import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { getDeviceId } from '@/core/identity';
import { clearOfflineSession, saveOfflineSession } from '@/core/offlineSession';
import { queryClient, reviveMountedQueries, wipeQueryCache } from '@/queries/queryClient';
import { getSecureAuthToken } from '@/core/secureStore';
import { storage } from '@/core/storage';
import {
  isUnboundGuest,
  NO_SUBSCRIPTION,
  persistVpnSubscriptionAccess,
  reopenVpnAccess,
  resolveSubscriptionAccess,
} from '@/core/subscription';
import { normalizeSubscription } from '@/core/subscriptionRecord';
import { normalizeUser } from '@/core/userRecord';
import { withTimeout } from '@/tools/withTimeout';
import { isUnderWay } from '@/vpn/rules';
import type { VPNSnapshot } from '@/vpn/types';
import { messageOf } from '@/tools/thrown';
import { quietly } from '@/tools/quietly';
import { removeEach } from './removeEach';
import { identifyUser } from './lifecycle';
import { entryRole } from './roles';
import type { Session } from './session';
import { SIGNED_OUT } from './state';
import { readSupportTexts, type SupportTexts } from './supportTexts';
import type { SessionActions } from './types';
import { withSecondTry } from './withSecondTry';

const FOLLOW_UP_DELAY_MS = 1500;
/** A store that is stuck must not keep the tunnel up. */
const GATE_LIMIT_MS = 3000;

/** Fails a sign-in that another one, or a logout, has overtaken. */
export class SessionChanged extends Error {
  override readonly message = 'Session changed';
}

export interface AccountChange extends Pick<SessionActions, 'signInWithBackendSession' | 'logout'> {
  /** Removes the server list, the subscription, the snapshot and the cached answers of whoever was here before. */
  clearAccountData(): Promise<void>;
  /** A sign-in or logout is under way: what is stored may be partly one account's and partly another's. */
  isChanging(): boolean;
}

/** A sign-in or logout on its way. */
interface Change {
  /** Another one has begun since. */
  isOvertaken(): boolean;
  /**
   * Removes the tokens, and drops what was asked for with them since the change began: screens stay up
   * meanwhile, and an answer may come later than the new account.
   */
  dropTokens(): Promise<void>;
  end(): void;
}

/** Steps that run `quietly` may fail without ending the change: what they leave behind is worth less than that. */
export function accountChange(session: Session): AccountChange {
  const { services } = session;
  let loggingOut = false;
  /** The one that has the word: none that it has overtaken. */
  let underWay: Change | null = null;
  /** The tunnel that sign-ins have taken down: the one that succeeds brings it back, whichever of them took it. */
  let tunnel: VPNSnapshot | null = null;
  /** What sign-ins have found typed to the support desk: after a wipe, the next one finds it only here. */
  let unsent: SupportTexts | null = null;

  /** Raises the session epoch first of all, so that whatever runs for the previous account drops its results. */
  async function beginChange(): Promise<Change> {
    let epoch = 0;
    const raiseEpoch = () => {
      storage.invalidateSession();
      epoch = storage.getSessionEpoch();
      session.forgetAccountMarkers();
    };
    const change: Change = {
      isOvertaken: () => epoch !== storage.getSessionEpoch(),
      dropTokens() {
        raiseEpoch();
        return storage.clearAuth();
      },
      end() {
        if (underWay === change) underWay = null;
      },
    };
    underWay = change;
    raiseEpoch();
    await quietly(() => queryClient.cancelQueries());
    return change;
  }

  function wipePreviousAccount(change: Change): Promise<void> {
    return inTurn(change.isOvertaken, [
      change.dropTokens,
      session.clearAccountData,
      // Looking for the device's backend id falls back to this entry, which may hold the previous account's.
      () => quietly(async () => storage.setString(APP_STORAGE_KEYS.deviceId, await getDeviceId())),
      // Once more, for what screens have asked since.
      change.dropTokens,
    ]);
  }

  /** Has the next start finish the logout, should this process end before the tokens are gone. Nothing waits for it. */
  function noteLogout(change: Change): void {
    if (!change.isOvertaken()) void quietly(() => writeFlag(APP_STORAGE_KEYS.unfinishedLogout, true));
  }

  async function leave(change: Change): Promise<void> {
    noteLogout(change);
    services.analytics.trackNow('logout_started');
    session.set({ isLoading: false });
    await quietly(closeGate);
    try {
      await services.vpn.disconnect();
    } catch (error) {
      services.analytics.trackNow(
        'logout_vpn_disconnect_failed',
        { reason: messageOf(error) },
        { status: 'failed', severity: 'warning' },
      );
    }
    await quietly(services.clearPresencePulse);
    await quietly(services.unregisterPushOnLogout);
    if (change.isOvertaken()) return;
    await session.clearAccountData();
    // The account's data included the note of the logout, and what shuts the gate.
    noteLogout(change);
    if (!change.isOvertaken()) await quietly(closeGate);
    if (change.isOvertaken()) return;
    // Still with the old token: the backend ends the session that it belongs to.
    await services.api.logoutCurrentSession();
    if (change.isOvertaken()) return;

    await change.dropTokens();
    // While the backend was being told, the screens and the widget may have read the account once more.
    await session.clearAccountData();
    if (change.isOvertaken()) return;
    await quietly(() => persistVpnSubscriptionAccess(null));
    await Promise.all([storage.setOnboardingCompleted(true), writeFlag(APP_STORAGE_KEYS.guestMode, false)]);
    if (change.isOvertaken()) return;
    showSignedOut();
    services.analytics.trackNow('logout_succeeded', {}, { status: 'success' });
  }

  /** Reaches the signed-out state whatever else fails. */
  async function leaveByForce(change: Change): Promise<void> {
    const steps = [
      closeGate,
      () => services.vpn.disconnect(),
      services.clearPresencePulse,
      services.unregisterPushOnLogout,
      change.dropTokens,
      () => storage.clearSubscriptionBundle(),
      clearOfflineSession,
      () => storage.clearAccountEntries(),
      wipeQueryCache,
      () => storage.setOnboardingCompleted(true),
    ];
    await inTurn(
      change.isOvertaken,
      steps.map((step) => () => quietly(step)),
    );
    if (!change.isOvertaken()) showSignedOut();
  }

  function showSignedOut(): void {
    session.forgetDeviceSlot();
    session.set({
      ...SIGNED_OUT,
      deviceLimitBlocker: null,
      deviceSlotChecking: false,
      isLoading: false,
      authHydrating: false,
    });
  }

  /**
   * After a failed sign-in the previous session goes on only if its own tokens are still there. The backend
   * client stores those of some sign-in answers at once, and under them the old account would become a mixture.
   */
  async function endBrokenSession(change: Change, newToken: string): Promise<void> {
    const stored = await storage.getAuthToken().catch(() => null);
    const hasLoggedOut = await readFlag(APP_STORAGE_KEYS.unfinishedLogout).catch(() => false);
    if (change.isOvertaken()) return;
    // The new token may have been renewed since.
    if (stored !== null && !api.isSameSignIn(stored, newToken) && !hasLoggedOut) {
      identifyUser(session);
      return reopenVpnAccess();
    }
    await quietly(change.dropTokens);
    if (change.isOvertaken()) return;
    showSignedOut();
    // The native side may have heard of the new account's access already.
    await quietly(closeGate);
  }

  return {
    async signInWithBackendSession(accessToken, givenUser, rawSubscription, options = {}) {
      const user = normalizeUser(givenUser);
      const token = accessToken?.trim();
      if (!token) throw new Error('The sign-in answer has no access token');

      const change = await beginChange();
      const giveWay = () => {
        if (change.isOvertaken()) throw new SessionChanged();
      };
      let entered = false;
      try {
        // The new tokens may be stored already, while the previous account's screens still ask.
        api.holdBack(token);
        const servers = await services.readServersThroughTunnel(token);
        giveWay();
        const seen = await services.lookAtTunnel();
        giveWay();
        if (isUnderWay(seen)) tunnel = seen;
        await withSecondTry(change.isOvertaken, closeGate);
        await services.vpn.disconnect({ isSwitchOff: false });
        await quietly(services.clearPresencePulse);
        const found = await withSecondTry(change.isOvertaken, readSupportTexts);
        giveWay();
        unsent = found ?? unsent;
        // It goes along with its author: a guest who signs in, or the same user again.
        const isAuthor = unsent?.isByGuest || (user !== null && unsent?.accountId === String(user.id));
        const typed = isAuthor ? unsent!.texts : [];
        await wipePreviousAccount(change);
        giveWay();

        const subscription = normalizeSubscription(rawSubscription);
        const access = resolveSubscriptionAccess(subscription);
        const isBound = !isUnboundGuest(user);
        const isGuestMode = !isBound && options.guestMode === true;
        const role = entryRole(options.role, isGuestMode);

        // Started together: none of these writes may come after those of a logout that begins meanwhile.
        await withSecondTry(change.isOvertaken, () =>
          Promise.all([
            storage.setAuthToken(token),
            options.refreshToken ? storage.setRefreshToken(options.refreshToken) : undefined,
            writeFlag(APP_STORAGE_KEYS.guestMode, isGuestMode),
            storage.setString(APP_STORAGE_KEYS.userRole, role),
            removeEach([APP_STORAGE_KEYS.identityPending, APP_STORAGE_KEYS.pendingTrialAfterAuth]),
            isGuestMode ? undefined : storage.remove(APP_STORAGE_KEYS.trialStart),
            access.isTrial ? writeFlag(APP_STORAGE_KEYS.installationTrialUsed, true) : undefined,
            isBound || isGuestMode ? writeFlag(APP_STORAGE_KEYS.deviceRegistered, true) : undefined,
            storage.setStrings(typed),
            saveOfflineSession({ user, subscription }),
            persistVpnSubscriptionAccess(subscription ?? NO_SUBSCRIPTION),
          ]),
        );
        giveWay();
        // A screen that was drawn meanwhile may have asked without a token, and got an answer for nobody.
        await wipeQueryCache();
        giveWay();

        // Without an await from here on: nobody sees one account's user under the other's role.
        const account = { user, subscription, userRole: role, isGuestMode };
        const deviceSlotChecking = session.checkSlotAtSignIn(account);
        session.set({
          ...account,
          trialDaysLeft: access.daysLeft,
          subscriptionOwner: null,
          deviceLimitBlocker: null,
          deviceSlotChecking,
          isAuthenticated: true,
          authHydrating: false,
          initialSubscriptionSyncPending: false,
          isLoading: false,
        });
        entered = true;
        unsent = null;
        // The state shows no change of user where the same one signs in again.
        identifyUser(session);
        if (servers) void services.catalogue.refresh(servers);
        if (tunnel) {
          void services.comeBackTo(tunnel.context.location).then(() => {
            // The next sign-in may have begun before it was up again.
            if (!change.isOvertaken()) tunnel = null;
            session.repeatSlotCheck();
          });
        }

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
        await quietly(() => storage.setOnboardingCompleted(true));
        services.scheduleSubscriptionRefresh();
        // Free access counts too: the locations come with this reading.
        if (access.hasAccess || access.canConnect) session.scheduleMeRefresh(FOLLOW_UP_DELAY_MS);
      } finally {
        if (!entered && !change.isOvertaken()) await endBrokenSession(change, token);
        change.end();
        reviveMountedQueries();
      }
    },

    async logout() {
      if (loggingOut) return;
      loggingOut = true;
      tunnel = null;
      unsent = null;
      try {
        const change = await beginChange();
        try {
          await leave(change);
        } catch (error) {
          services.analytics.trackNow(
            'logout_failed',
            { reason: messageOf(error) },
            { status: 'failed', errorCode: 'LOGOUT_FAILED', severity: 'warning' },
          );
          await leaveByForce(change);
        } finally {
          // What the keychain has kept would sign the account in again.
          if (await getSecureAuthToken().catch(() => true)) noteLogout(change);
          change.end();
        }
      } finally {
        loggingOut = false;
        reviveMountedQueries();
      }
    },

    clearAccountData() {
      const same = session.sameAccount();
      return inTurn(
        () => !same(),
        [
          () => services.catalogue.clearCache(),
          () => storage.clearSubscriptionBundle(),
          clearOfflineSession,
          () => storage.clearAccountEntries(),
          wipeQueryCache,
        ],
      );
    },

    isChanging: () => underWay !== null,
  };
}

/** Forbids the tunnel before it is stopped: a connect that began meanwhile would keep the leaving account's key. */
function closeGate(): Promise<void> {
  return withTimeout(persistVpnSubscriptionAccess(null), GATE_LIMIT_MS, () => undefined);
}

/** Stops once another change of account has begun: what is left to remove may then be the new account's. */
async function inTurn(isOvertaken: () => boolean, steps: (() => unknown)[]): Promise<void> {
  for (const step of steps) {
    if (isOvertaken()) return;
    await withSecondTry(isOvertaken, step);
  }
}
