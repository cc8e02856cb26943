import type { AwaitedSignIn } from '@/core/awaitedSignIn';
import type { MobileMe, SessionRole, Subscription, User } from '@/core/records';
import type { DeviceLimitInfo } from '@/vpn/deviceSlot';

type SubscriptionOwner = NonNullable<MobileMe['owner']>;

export interface SessionPermissions {
  canInvite: boolean;
  canRenameAnyDevice: boolean;
  canDeleteAnyDevice: boolean;
}

export type SlotCheckStatus = 'ok' | 'limit' | 'skipped' | 'error';

/** Set while this device holds no slot in the account; its actions are the ways out. */
export interface DeviceLimitBlocker extends DeviceLimitInfo {
  removeDevice(deviceId: string): Promise<{ ok: true } | { ok: false; error: string | null }>;
  refresh(options?: { afterPayment?: boolean }): Promise<SlotCheckStatus>;
  /** Leaves the account and goes on as a new guest. */
  cancel(): Promise<void>;
}

export interface SessionState {
  user: User | null;
  subscription: Subscription | null;
  isAuthenticated: boolean;
  isGuestMode: boolean;
  /** The service ended the session, not the user. */
  isSessionEnded: boolean;
  /** What a failed registration of a guest account waits for; null when there is none to repeat. */
  guestAwaits: 'network' | 'service' | 'device' | null;
  /** The sign-in during which the application ended last. The interface begins with it. */
  awaitedSignIn: AwaitedSignIn | null;
  /** A guest account is being registered. */
  isLoading: boolean;
  /** The start has not yet decided what to show. */
  authHydrating: boolean;
  /** The first reading of the account since the start has not yet ended: `subscription` may be a placeholder. */
  initialSubscriptionSyncPending: boolean;
  trialDaysLeft: number;
  userRole: SessionRole;
  subscriptionOwner: SubscriptionOwner | null;
  currentDeviceId: string | null;
  deviceLimitBlocker: DeviceLimitBlocker | null;
  deviceSlotChecking: boolean;
}

export type EmailErrorKind =
  'email_conflict' | 'rate_limited' | 'code_expired' | 'code_invalid' | 'network' | 'unknown';

type EmailLoginResult = { ok: true } | { ok: false; errorCode: EmailErrorKind };

interface SignInOptions {
  guestMode?: boolean;
  role?: string;
  refreshToken?: string;
}

type TelegramMode = 'login' | 'link';

export interface TelegramLinkOptions {
  /** The Telegram account that the user wants to link belongs to another account already. */
  onTaken?: () => void;
  /** Gets what `awaited` takes after a restart. */
  onOpen?: (link: string) => void;
  /** A link that the user has opened in Telegram before: only its confirmation is waited for. */
  awaited?: string;
}

export interface SessionActions {
  setCurrentDeviceIdLocal(id: string): Promise<void>;
  ensureDeviceSlot(options?: { blocking?: boolean }): Promise<SlotCheckStatus>;
  /** Enters a session from a one-time Telegram token. */
  login(token: string): Promise<boolean>;
  loginWithEmail(email: string, code: string): Promise<EmailLoginResult>;
  loginWithSocial(provider: string, identityToken: string, email?: string, name?: string): Promise<boolean>;
  logout(): Promise<void>;
  /** False when the service hasn't confirmed the account. */
  refreshSubscription(options?: { force?: boolean }): Promise<boolean>;
  /** Lays renewal settings from a server answer over the subscription; returns the renewal flag it carried. */
  applySubscriptionUpdate(patch: unknown): boolean | undefined;
  refreshSessionAfterPurchase(): Promise<void>;
  /** True when a guest session was entered or restored. */
  startGuestTrial(): Promise<boolean>;
  /** Exchanges the token of a deep link for a session. Rejects when this device can't enter it. */
  linkTelegramAccount(token: string | null | undefined): Promise<boolean>;
  startTelegramLinking(mode?: TelegramMode, options?: TelegramLinkOptions): Promise<boolean>;
  updateUser(next: User | null | ((current: User | null) => User | null)): void;
  /**
   * Wipes what the previous session left and enters the new one. Rejects when that fails; without an
   * access token it rejects before anything is touched.
   */
  signInWithBackendSession(
    accessToken: string | null | undefined,
    user: User | null | undefined,
    subscription: unknown,
    options?: SignInOptions,
  ): Promise<void>;
}

/** What `useAuth` gives. */
export interface AuthContextValue extends SessionState, SessionActions {
  permissions: SessionPermissions;
}
