import { BOTH_TOKENS_STORED, normalizeRole } from '@/api/accountRecords';
import { afterInteractions } from '@/tools/afterInteractions';
import { readAwaitedSignIn } from '@/core/awaitedSignIn';
import { getDeviceId } from '@/core/identity';
import { loadOfflineSession } from '@/core/offlineSession';
import { readFlag } from '@/core/flags';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { reopenVpnAccess } from '@/core/subscription';
import { isWithinLast } from '@/tools/dates';
import { quietly } from '@/tools/quietly';
import { delay } from '@/tools/withTimeout';
import { isUnderWay } from '@/vpn/rules';
import { LOADING_USER, loadingSubscription } from './placeholders';
import type { Session } from './session';
import { SIGNED_OUT } from './state';
import { readSupportTexts } from './supportTexts';
import { hasUsableToken, isTokenExpired } from './tokenExpiry';
import { withSecondTry } from './withSecondTry';

type LocalSessionDecision = 'show_signin' | 'clear_expired' | 'restore_cached';

/** What the stored tokens alone allow to be shown, before the backend was asked. */
export function resolveLocalSessionDecision(
  accessToken: string | null,
  refreshToken: string | null,
  isExpired: boolean,
): LocalSessionDecision {
  if (!accessToken) return 'show_signin';
  return isExpired && !refreshToken ? 'clear_expired' : 'restore_cached';
}

const PATIENCE_MS = 4000;
const ASK_AGAIN_MS = 250;
const CHANGE_LIMIT_MS = 10_000;

/**
 * Some phones' keychains can't be read in the first moments of a start. In the background the pause stands still, so
 * that the last try comes when somebody sees the application.
 */
async function readPatiently<T>(read: () => Promise<T>): Promise<T> {
  const startedAt = Date.now();
  for (;;) {
    try {
      return await read();
    } catch (error) {
      if (!isWithinLast(PATIENCE_MS, startedAt)) throw error;
      await delay(ASK_AGAIN_MS);
    }
  }
}

export interface ColdStart {
  /** Shows what the device knows, then asks the backend about it. */
  bootstrapAuth(): Promise<void>;
}

export function coldStart(session: Session): ColdStart {
  let running = false;

  /** Tells whom the backend is to be asked about: a guest, an account (false), or nobody (null). */
  async function restore(): Promise<boolean | null> {
    const same = session.sameAccount();
    if (await readPatiently(() => readFlag(APP_STORAGE_KEYS.unfinishedLogout))) {
      if (same()) await session.logout();
      // While an earlier logout hangs, this one does nothing.
      if (same()) showSignedOut();
      return null;
    }
    const unfinishedSignIn = await readPatiently(() => storage.getString(APP_STORAGE_KEYS.unfinishedSignIn));
    if (unfinishedSignIn && same()) {
      try {
        // The stored refresh token may still be the previous account's.
        if (unfinishedSignIn !== BOTH_TOKENS_STORED) await storage.clearRefreshToken();
        // As with every sign-in, what a guest typed goes along.
        const typed = await withSecondTry(() => !same(), readSupportTexts);
        await session.clearAccountData();
        if (typed?.isByGuest) await quietly(() => storage.setStrings(typed.texts));
      } catch {
        // What can't be removed mustn't be shown as the new account's. The next start tries again.
        if (same()) await storage.clearAuth().catch(() => undefined);
        if (same()) showSignedOut();
        return null;
      }
      if (!same()) return null;
      void takeOverTunnel(same);
    }
    const [accessToken, refreshToken, guestMode, storedRole, snapshot, awaitedSignIn] = await Promise.all([
      readPatiently(storage.getAuthToken),
      readPatiently(storage.getRefreshToken),
      readFlag(APP_STORAGE_KEYS.guestMode),
      storage.getString(APP_STORAGE_KEYS.userRole),
      loadOfflineSession(),
      readAwaitedSignIn(),
    ]);
    if (!same()) return null;
    session.set({ awaitedSignIn });
    const isExpired = accessToken !== null && isTokenExpired(accessToken);
    const decision = resolveLocalSessionDecision(accessToken, refreshToken, isExpired);
    if (decision === 'show_signin') {
      const onboarded = await storage.getOnboardingCompleted().catch(() => false);
      const entered = !onboarded && same() && (await session.startGuestTrial());
      if (entered) session.set({ authHydrating: false });
      else if (same()) showSignedOut();
      return null;
    }
    if (decision === 'clear_expired') {
      await storage.clearAuth();
      await storage.setOnboardingCompleted(true);
      if (same()) showSignedOut();
      return null;
    }

    const isGuest = guestMode || storedRole === 'guest';
    session.set({
      userRole: normalizeRole(storedRole, isGuest ? 'guest' : 'unknown'),
      isGuestMode: isGuest,
      user: snapshot?.user ?? LOADING_USER,
    });
    if (snapshot?.subscription) {
      void session.applySubscriptionToState(snapshot.subscription);
    } else {
      session.set({ subscription: loadingSubscription(isGuest) });
    }
    session.set({ isAuthenticated: true, authHydrating: false });
    afterInteractions(() => void showInstallationId(same));
    return isGuest;
  }

  /** A tunnel that has outlived the sign-in's process is still the previous account's. */
  async function takeOverTunnel(same: () => boolean): Promise<void> {
    const { vpn, lookAtTunnel, comeBackTo } = session.services;
    const tunnel = await lookAtTunnel();
    if (!same() || !isUnderWay(tunnel)) return;
    await quietly(() => vpn.disconnect({ isSwitchOff: false }));
    if (same()) await comeBackTo(tunnel.context.location);
  }

  function showSignedOut(): void {
    session.set({ isAuthenticated: false, isGuestMode: false, userRole: 'unknown', authHydrating: false });
  }

  async function showInstallationId(same: () => boolean): Promise<void> {
    try {
      const id = await getDeviceId();
      if (!same()) return;
      session.set({ currentDeviceId: id });
      // What is stored is the backend's id for this device, and stays.
      session.rememberDeviceId(id);
    } catch {
      // Screens only mark the current device with it.
    }
  }

  async function revalidate(isGuest: boolean, mayRepeat: boolean): Promise<void> {
    const same = session.sameAccount();
    try {
      await (isGuest ? session.checkAppUserStatus() : session.loadUserData());
    } catch {
      // A store that fails says nothing against what was restored.
      const isUsable = await hasUsableToken().catch(() => true);
      if (!same()) return;
      if (!isUsable) return showSignedOut();
      if (mayRepeat) return revalidate(await readFlag(APP_STORAGE_KEYS.guestMode).catch(() => false), false);
      session.set({ authHydrating: false });
    }
  }

  /**
   * A window may be closed and opened again in the middle of a change of account. Where that takes long, the sign-in
   * screens show meanwhile.
   */
  async function awaitChange(): Promise<void> {
    for (let waited = 0; session.isChanging(); waited += ASK_AGAIN_MS) {
      if (waited === CHANGE_LIMIT_MS) session.set({ ...SIGNED_OUT, authHydrating: false });
      await delay(ASK_AGAIN_MS);
    }
  }

  return {
    async bootstrapAuth() {
      let isGuest: boolean | null = null;
      let mayRepeat = true;
      let same: () => boolean;
      do {
        if (session.isChanging()) await awaitChange();
        if (running) return;
        running = true;
        same = session.sameAccount();
        try {
          isGuest = await restore();
        } catch {
          mayRepeat = false;
          if (await hasUsableToken().catch(() => false)) {
            isGuest = await readFlag(APP_STORAGE_KEYS.guestMode).catch(() => false);
          } else if (same()) {
            showSignedOut();
          }
        }
        running = false;
        // A change that came in between has the word, unless it has failed.
      } while (!same() && session.store.get().authHydrating);
      if (isGuest !== null) {
        // A change of account that ended with its process has left the connection's gate shut.
        if (same()) reopenVpnAccess();
        await revalidate(isGuest, mayRepeat);
      }
      session.set({ initialSubscriptionSyncPending: false });
    },
  };
}
