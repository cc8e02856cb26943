import { isRefused, type ApiFailure } from '@/api/result';
import { afterInteractions } from '@/tools/afterInteractions';
import { getAppVersion } from '@/core/config';
import { getDeviceId, getDeviceName, getDeviceType } from '@/core/identity';
import { reviveMountedQueries } from '@/queries/queryClient';
import { fetchIsOnline } from '@/core/reachability';
import { readFlag, writeFlag } from '@/core/flags';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { persistVpnSubscriptionAccess } from '@/core/subscription';
import { delay } from '@/tools/withTimeout';
import { isUnderWay } from '@/vpn/rules';
import { messageOf } from '@/tools/thrown';
import { removeEach } from './removeEach';
import { oncePerAccount } from './oncePerAccount';
import { unavailableTrialSubscription } from './placeholders';
import type { Session } from './session';
import { SIGNED_OUT } from './state';
import type { SessionActions, SessionState } from './types';

const FOLLOW_UP_DELAY_MS = 1500;
const CATALOGUE_DELAY_MS = 350;
const LOOK_AGAIN_MS = 250;

type GuestRegistrationOutcome = 'stale' | 'enter' | 'fallback';

export function guestRegistrationOutcome(step: {
  registered: boolean;
  hasMe: boolean;
  epochAtStart: number;
  currentEpoch: number;
}): GuestRegistrationOutcome {
  if (step.epochAtStart !== step.currentEpoch) return 'stale';
  return step.registered && step.hasMe ? 'enter' : 'fallback';
}

export interface GuestRegistrationOperations extends Pick<SessionActions, 'startGuestTrial'> {
  /** The signed-out state after a failed registration; the tokens stay. */
  applyOfflineGuestTrialFallback(guestAwaits?: SessionState['guestAwaits']): Promise<void>;
}

export function guestRegistration(session: Session): GuestRegistrationOperations {
  const { services } = session;
  const { analytics, api, catalogue } = services;

  async function enterGuest(outcomeOf: OutcomeOf): Promise<boolean> {
    const [deviceId, deviceName] = await Promise.all([getDeviceId(), getDeviceName()]);
    await session.setCurrentDeviceIdLocal(deviceId);
    const isRegistered = await readFlag(APP_STORAGE_KEYS.deviceRegistered);
    // Registering again replaces a token that can't be read: the backend knows a guest by the installation id.
    const hasToken = Boolean(await storage.getAuthToken().catch(() => null));
    if (isRegistered && hasToken) return restoreGuest(deviceId);

    // A device that was signed out after a refused token refresh still holds everything of that account. It is removed
    // before the guest's tokens are stored: a start after a stop in between would show it as the guest's.
    const followsAccount = isRegistered || (await storage.getOnboardingCompleted().catch(() => true));
    if (followsAccount) {
      await session.clearAccountData();
      if (outcomeOf(false, false) === 'stale') return false;
    }
    const deviceType = getDeviceType();
    const answer = await api.registerAppUser(deviceId, deviceType, deviceName, getAppVersion());
    if (outcomeOf(answer.success, true) === 'stale') return false;
    if (!answer.success) {
      analytics.trackNow(
        'anonymous_registration_failed',
        { device_id: deviceId, device_type: deviceType, reason: answer.error },
        { status: 'failed', errorCode: 'ANONYMOUS_BACKEND_ERROR', severity: 'error' },
      );
      const guestAwaits = await missingFor(answer);
      if (outcomeOf(false, false) === 'stale') return false;
      await session.applyOfflineGuestTrialFallback(guestAwaits);
      return false;
    }

    const tunnel = followsAccount ? await services.lookAtTunnel() : null;
    if (outcomeOf(true, true) === 'stale') return false;
    if (tunnel) {
      // The previous account's tunnel may still be up. It isn't stopped earlier: the registration may have needed it.
      await Promise.allSettled([
        services.vpn.disconnect({ isSwitchOff: false }),
        services.clearPresencePulse(),
      ]);
      if (outcomeOf(true, true) === 'stale') return false;
    }
    const { token, refreshToken, guest_id } = answer.data;
    await Promise.all([
      storage.setAuthToken(token),
      refreshToken ? storage.setRefreshToken(refreshToken) : undefined,
      writeFlag(APP_STORAGE_KEYS.guestMode, true),
      storage.setString(APP_STORAGE_KEYS.userRole, 'guest'),
      writeFlag(APP_STORAGE_KEYS.deviceRegistered, true),
    ]);
    const me = answer.data.me ?? (await api.getMobileMe()).data;
    const outcome = outcomeOf(true, Boolean(me));
    if (outcome === 'fallback') await session.applyOfflineGuestTrialFallback();
    if (outcome !== 'enter' || !me) return false;

    const access = await session.applyMobileMe(me, { guestMode: true });
    if (outcomeOf(true, true) === 'stale') return false;
    if (tunnel && isUnderWay(tunnel)) void services.comeBackTo(tunnel.context.location);
    analytics.trackNow(
      'anonymous_registration_succeeded',
      { guest_id, device_id: deviceId, device_type: deviceType, access_status: access.status },
      { status: 'success' },
    );
    session.scheduleMeRefresh(FOLLOW_UP_DELAY_MS);
    const same = session.sameAccount();
    afterInteractions(() => void loadWhatScreensNeed(same));
    return true;
  }

  async function restoreGuest(deviceId: string): Promise<boolean> {
    const same = session.sameAccount();
    const answer = await api.getMobileMe();
    if (!same() || !answer.success) return false;
    const access = await session.applyMobileMeByUser(answer.data);
    if (!same()) return false;
    if (access.canConnect) session.scheduleMeRefresh(FOLLOW_UP_DELAY_MS);
    analytics.trackNow(
      'anonymous_registration_restored',
      { device_id: deviceId, access_status: access.status },
      { status: 'success' },
    );
    return true;
  }

  /** The first screen is drawn by now; it fills in when these answers come, and does without them. */
  async function loadWhatScreensNeed(same: () => boolean): Promise<void> {
    await delay(CATALOGUE_DELAY_MS);
    if (!same()) return;
    try {
      const answer = await api.getMobileMe();
      if (!same()) return;
      if (answer.success) await session.applyMobileMeByUser(answer.data);
    } catch {
      // The locations don't depend on it.
    }
    if (!same()) return;
    try {
      await catalogue.primeDiskCache();
      await catalogue.refresh();
    } catch {
      // The list of locations asks again when it is opened.
    }
  }

  const register = oncePerAccount(async () => {
    const epochAtStart = storage.getSessionEpoch();
    const outcomeOf: OutcomeOf = (registered, hasMe) =>
      guestRegistrationOutcome({
        registered,
        hasMe,
        epochAtStart,
        currentEpoch: storage.getSessionEpoch(),
      });
    session.set({ isLoading: true });
    analytics.trackNow('anonymous_registration_started');
    try {
      return await enterGuest(outcomeOf);
    } catch (error) {
      analytics.trackNow(
        'anonymous_registration_failed',
        { reason: messageOf(error) },
        { status: 'failed', errorCode: 'ANONYMOUS_THROW', severity: 'error' },
      );
      // The service's failures are values: what is thrown comes from the device.
      if (outcomeOf(false, false) !== 'stale') await session.applyOfflineGuestTrialFallback('device');
      return false;
    } finally {
      session.set({ isLoading: false });
      reviveMountedQueries();
    }
  });

  return {
    async startGuestTrial() {
      // In the middle of a sign-in or logout, the stored tokens aren't a guest's to use or to replace.
      while (session.isChanging()) await delay(LOOK_AGAIN_MS);
      // A guest's account would take the place of the one that has been entered.
      if (session.store.get().isAuthenticated) return true;
      session.leaveEndedAccount();
      return register();
    },

    async applyOfflineGuestTrialFallback(guestAwaits = null) {
      try {
        await writeFlag(APP_STORAGE_KEYS.guestMode, false);
        await removeEach([APP_STORAGE_KEYS.userRole, APP_STORAGE_KEYS.trialStart]);
      } catch {
        // The next start reads the tokens first, and registers or restores by them.
      }
      session.set({ ...SIGNED_OUT, guestAwaits, subscription: unavailableTrialSubscription() });
      await persistVpnSubscriptionAccess(null).catch(() => undefined);
    },
  };
}

/** What another try has to wait for; null after a refusal, which no waiting changes. */
async function missingFor(answer: ApiFailure): Promise<SessionState['guestAwaits']> {
  if (isRefused(answer)) return null;
  // The service has answered, but this device couldn't keep what it said.
  if (!answer.httpStatus && !answer.unanswered) return 'device';
  return (await fetchIsOnline()) ? 'service' : 'network';
}

type OutcomeOf = (registered: boolean, hasMe: boolean) => GuestRegistrationOutcome;
