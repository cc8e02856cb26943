import { replaceEqualDeep } from '@tanstack/react-query';
import { storage } from '@/core/storage';
import { SUBSCRIPTION_QUERY_KEY, USER_QUERY_KEY, queryClient } from '@/queries/queryClient';
import { createStore, type Store } from '@/tools/store';
import { accountOperations, type AccountOperations } from './account';
import { accountChange, type AccountChange } from './accountChange';
import { coldStart, type ColdStart } from './coldStart';
import { deviceSlotBlocker, type DeviceSlotBlocker } from './deviceSlotBlocker';
import { guestRegistration, type GuestRegistrationOperations } from './guestRegistration';
import { startSession } from './lifecycle';
import { withoutPlaceholders } from './placeholders';
import { purchaseRefresh, type PurchaseRefresh } from './purchaseRefresh';
import { revalidation, type Revalidation } from './revalidation';
import { permissionsOf } from './roles';
import type { SessionServices } from './services';
import { signIn, type SignIn } from './signIn';
import { INITIAL_STATE } from './state';
import { telegram, type TelegramOperations } from './telegram';
import type { AuthContextValue, SessionActions, SessionState } from './types';

/** Who is signed in on this device, and every operation that changes it. */
export interface Session
  extends
    AccountOperations,
    AccountChange,
    ColdStart,
    DeviceSlotBlocker,
    GuestRegistrationOperations,
    PurchaseRefresh,
    Revalidation,
    SignIn,
    TelegramOperations {
  readonly services: SessionServices;
  readonly store: Store<SessionState>;
  /**
   * Changes several members in one step, so that no listener sees half of it. The cached answers about the user and
   * the subscription follow.
   */
  set(patch: Partial<SessionState>): void;
  /** Captures the account of this moment; the result tells after an await whether it is still the one. */
  sameAccount(): () => boolean;
  /** Makes what runs under the present account drop its results, without a change of the session epoch. */
  detachRunningWork(): void;
  getValue(): AuthContextValue;
  /** Restores the stored session and follows the world until the returned function is called. */
  start(): () => void;
}

export function createSession(services: SessionServices): Session {
  const store = createStore(INITIAL_STATE);
  let detachments = 0;

  const base = {
    services,
    store,
    set(patch: Partial<SessionState>) {
      const state = store.get();
      const { user, subscription } = withoutPlaceholders(patch);
      // The query client ignores undefined, so that the cached answer stays where the patch doesn't name a value.
      queryClient.setQueryData(USER_QUERY_KEY, user);
      queryClient.setQueryData(SUBSCRIPTION_QUERY_KEY, subscription);
      // What an answer only repeats keeps its identity, so that no screen is drawn again for it.
      store.set(replaceEqualDeep(state, { ...state, ...patch }));
    },
    sameAccount() {
      const isSameSession = storage.sameSession();
      const seen = detachments;
      return () => isSameSession() && seen === detachments;
    },
    detachRunningWork() {
      detachments += 1;
    },
    start: () => startSession(session),
  };
  // The parts call one another, so each gets the whole before it is complete.
  const session = base as Session;
  const parts: Omit<Session, keyof typeof base | 'getValue'> = {
    ...accountOperations(session),
    ...accountChange(session),
    ...coldStart(session),
    ...deviceSlotBlocker(session),
    ...guestRegistration(session),
    ...purchaseRefresh(session),
    ...revalidation(session),
    ...signIn(session),
    ...telegram(session),
  };
  Object.assign(session, parts);

  const actions = actionsOf(session);
  let shown = { state: store.get(), value: valueOf(store.get(), actions) };
  session.getValue = () => {
    const state = store.get();
    if (state !== shown.state) shown = { state, value: valueOf(state, actions) };
    return shown.value;
  };
  return session;
}

function valueOf(state: SessionState, actions: SessionActions): AuthContextValue {
  return { ...state, ...actions, permissions: permissionsOf(state.userRole) };
}

function actionsOf(session: Session): SessionActions {
  return {
    setCurrentDeviceIdLocal: session.setCurrentDeviceIdLocal,
    ensureDeviceSlot: session.ensureDeviceSlot,
    login: session.login,
    loginWithEmail: session.loginWithEmail,
    loginWithSocial: session.loginWithSocial,
    logout: session.logout,
    refreshSubscription: session.refreshSubscription,
    applySubscriptionUpdate: session.applySubscriptionUpdate,
    refreshSessionAfterPurchase: session.refreshSessionAfterPurchase,
    startGuestTrial: session.startGuestTrial,
    linkTelegramAccount: session.linkTelegramAccount,
    startTelegramLinking: session.startTelegramLinking,
    updateUser: session.updateUser,
    signInWithBackendSession: session.signInWithBackendSession,
  };
}
