import { setAuthErrorHandler, setAuthRefreshFailedHandler } from '@/api/sessionHandlers';
import { appEvents } from '@/core/events';
import { saveOfflineSession } from '@/core/offlineSession';
import { onReturn } from '@/platform/appState/onReturn';
import { setSlotChecker } from '@/vpn/deviceSlot';
import { setAccountReader } from '@/vpn/gates';
import { withoutPlaceholders } from './placeholders';
import type { Session } from './session';
import { INITIAL_STATE, onChange } from './state';

const BEAT_MS = 300_000;

/** Restores the stored session and keeps what depends on the state in step with it, until the result is called. */
export function startSession(session: Session): () => void {
  // Each window begins like the first one, and tells of a session that has ended without a window.
  session.store.patch({ ...INITIAL_STATE, isSessionEnded: session.store.get().isSessionEnded });
  const stops = [
    keepSnapshot(session),
    keepIdentity(session),
    session.watchDeviceSlot(),
    reportActivity(session),
    appEvents.on('CorvathSubscriptionChanged', () => void session.refreshSessionAfterPurchase()),
  ];
  void session.bootstrapAuth();
  setAuthErrorHandler(async () => {
    await session.logout();
    if (!session.store.get().isAuthenticated) session.set({ isSessionEnded: true });
  });
  setAuthRefreshFailedHandler(session.signOutLocally);
  setAccountReader(() => session.refreshSubscription({ force: true }));
  setSlotChecker(session.ensureDeviceSlot);

  return () => {
    for (const stop of stops) stop();
    session.cancelMeRefresh();
    setAuthErrorHandler(null);
    setAuthRefreshFailedHandler(null);
    setAccountReader(null);
    setSlotChecker(null);
  };
}

/** The snapshot shows the account when the next start has no network. Changes made together are saved together. */
function keepSnapshot(session: Session): () => void {
  let scheduled = false;
  const save = () => {
    const known = withoutPlaceholders(session.store.get());
    if (known.user || known.subscription) void saveOfflineSession(known);
  };
  return onChange(session.store, ({ user, subscription }, before) => {
    if (scheduled || (user === before.user && subscription === before.subscription)) return;
    scheduled = true;
    const same = session.sameAccount();
    void Promise.resolve().then(() => {
      scheduled = false;
      if (same()) save();
    });
  });
}

function keepIdentity(session: Session): () => void {
  identifyUser(session);
  return onChange(session.store, ({ user }, before) => {
    if (user !== before.user) identifyUser(session);
  });
}

/** Telemetry names the signed-in user, or only the device. Each rise of the session epoch makes it forget the user. */
export function identifyUser({ services, store }: Session): void {
  const { user } = store.get();
  const id = user?.id || null;
  if (id) services.analytics.setUser(id, 'account', user?.telegramId || id);
  else services.analytics.setUser(null, 'device');
  services.setCrashUser(id === null ? null : String(id));
}

/** Tells the backend now and then that this device is in use. */
function reportActivity({ services, store }: Session): () => void {
  const beat = () => {
    const connected = services.vpn.getSnapshot().state === 'connected';
    void services.api.touchCurrentDeviceActivity(connected ? 'connected' : null);
  };
  let stopBeating: (() => void) | null = null;
  const follow = (signedIn: boolean) => {
    if (signedIn === (stopBeating !== null)) return;
    if (!signedIn) {
      stopBeating?.();
      stopBeating = null;
      return;
    }
    const timer = setInterval(beat, BEAT_MS);
    const unsubscribe = onReturn(beat);
    stopBeating = () => {
      clearInterval(timer);
      unsubscribe();
    };
    beat();
  };
  const unsubscribe = onChange(store, (state) => follow(state.isAuthenticated));
  follow(store.get().isAuthenticated);
  return () => {
    unsubscribe();
    follow(false);
  };
}
