/** The account user as the backend sends it. Fields it doesn't send are absent. */
export interface User {
  id: string | number;
  telegramId?: string | null;
  name?: string;
  email?: string | null;
  emailVerified?: boolean;
  role?: string;
  accountSession?: AccountSession | null;
  [key: string]: unknown;
}

export interface AccountSession {
  version: number;
  kind: string;
  canManageAccount: boolean;
}

export type SessionRole = 'owner' | 'child' | 'guest' | 'unknown';

export interface RenewalSummary {
  enabled: boolean;
  payment_method_available: boolean;
  currency: 'RUB';
  revision: string;
  amount_minor: number | null;
  period_days: number | null;
  next_charge_at: string | null;
}

export interface RenewalRetentionOffer {
  offer_id: string;
  percent: number;
  amount_minor: number;
  currency: 'RUB';
  period_days: number;
  next_charge_at: string;
  expires_at: string;
  source_revision: string;
}

/** The normalised subscription. Several fields stand under both spellings because stored copies use either. */
export interface Subscription {
  id: string;
  telegramId: unknown;
  isActive: boolean;
  is_active: boolean;
  isTrial: boolean;
  is_trial: boolean;
  expiresAt: string | null;
  expires_at: string | null;
  trialStartedAt: string | null;
  trial_started_at: string | null;
  trialEndsAt: string | null;
  trial_ends_at: string | null;
  status?: string;
  daysLeft: number;
  days_left: number;
  renewalSummary: RenewalSummary | null;
  autoRenew: unknown;
  createdAt: string;
  deviceCount: number;
  maxDevices: number;
  devicesUsed?: number;
  devicesLimit?: number;
  cardLast4?: unknown;
  cardNetwork?: unknown;
  cardExpMonth?: unknown;
  cardExpYear?: unknown;
  paymentMethodType?: unknown;
  appleSubscriptionActive?: unknown;
  retentionDiscountPercent?: unknown;
  retentionDiscountReason?: unknown;
  retentionDiscountAcceptedAt?: unknown;
  canConnect?: boolean;
  fullSpeed?: boolean;
  speedLimitMbps?: number | null;
  defaultLocationId?: string | null;
  trafficLimitGb?: number | null;
  trafficLimitBytes?: number | null;
  trafficUsedBytes?: number | null;
  trafficRemainingBytes?: number | null;
  trafficUsedRatio?: number | null;
  trafficWarning80?: boolean;
  trafficExhausted?: boolean;
  trafficResetAt?: string | null;
}

export interface SubscriptionAccess {
  hasAccess: boolean;
  canConnect: boolean;
  daysLeft: number;
  isTrial: boolean;
  trialEnded: boolean;
  status: string;
  expiresAt: string | null;
  isFreeTier: boolean;
  trafficLimitBytes: number;
  trafficRemainingBytes: number;
  trafficUsedRatio: number;
  trafficExhausted: boolean;
}

export interface MobileMe {
  user: User;
  subscription: Subscription;
  account?: Record<string, unknown>;
  entitlements?: Record<string, unknown>;
  feature_flags?: Record<string, unknown>;
  role: SessionRole;
  owner?: { id: string; is_self: boolean; display_name: string };
}

/** What a successful sign-in yields. */
export interface BackendSession {
  user: User;
  /** As the backend sent it; the session normalises it. */
  subscription: unknown;
  accessToken: string;
  refreshToken?: string;
  role: SessionRole;
}

export interface GuestRegistration {
  guest_id: string;
  token: string;
  refreshToken?: string;
  trial_end: string | null;
  expires_at: string | null;
  me?: MobileMe;
}

export type DeviceType = 'macbook' | 'macos' | 'windows' | 'linux' | 'ipados' | 'ios' | 'android' | 'other';
export type DevicePlatform = 'macos' | 'windows' | 'linux' | 'ipados' | 'ios' | 'android' | 'other';
export type FormFactor = 'phone' | 'tablet' | 'desktop';

export interface Device {
  id: string;
  replacementRevision?: string;
  telegramId: string;
  name: string;
  type: DeviceType;
  platform?: DevicePlatform;
  formFactor?: FormFactor;
  displayFormFactor?: FormFactor;
  editableName?: string;
  modelName?: string;
  isActive: boolean;
  createdAt: string;
  lastSeenAt?: string;
  lastActive?: string;
  lastSessionIp?: string;
  osVersion?: string;
  /** A server URI with the user's key: a secret, never written to the plain store. */
  vlessConfig?: string;
  isCurrent?: boolean;
  clientDeviceId: string | null;
  kind: 'app' | 'subscription';
  isOnline: boolean;
  lastOnlineAt: string | null;
}

/** A server location, from the subscription or from the backend's catalogue. */
export interface Location {
  id: string;
  name: string;
  country: string;
  /** Two capital letters, "XX" when unknown. */
  countryCode: string;
  city: string;
  emoji?: string;
  isAvailable: boolean;
  isLte: boolean;
  /** Milliseconds. */
  ping?: number;
  /** How the subscription entry's protocol was classified. */
  protocolKind?: string;
  /** Why the engine can't run the entry, in the interface language. */
  unsupportedReason?: string;
  /** 2, 3, … for further locations of one country in a displayed list. */
  displayIndex?: number;
}

/** Location id to server URI. */
export type VlessUriMap = Record<string, string>;

export interface SubscriptionMeta {
  parsedAt: number;
  profileUpdateIntervalH: number | null;
}

/** Whose protected operations a journal holds, as captured before the work starts. */
export interface OperationScope {
  ownerId: string;
  installationId: string;
  epoch: number;
  canManage: boolean;
}
