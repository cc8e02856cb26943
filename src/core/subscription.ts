import { APP_STORAGE_KEYS } from './storageKeys';
import { BackgroundSyncNativeModule } from '@/platform/backgroundSync';
import { parseValidDate } from '@/tools/dates';
import type { Subscription, SubscriptionAccess, User } from './records';
import { createSerialChain } from '@/tools/serialChain';
import { storage } from './storage';
import { normalizeSubscription } from './subscriptionRecord';

export const VPN_SUBSCRIPTION_ACCESS_KEY = APP_STORAGE_KEYS.vpnSubscriptionAccess;
export const VPN_ACCESS_VALID_UNTIL_KEY = APP_STORAGE_KEYS.vpnAccessValidUntil;

/**
 * How long an answer of the service holds where the device's clock says that its time is over. The account is read
 * again before that.
 */
const NEWS_HOLD_MS = 3_600_000;

/** A charge that fails at first is tried again, so that a paid plan may renew some days late. */
const RENEWAL_DAYS_MS = 3 * 86_400_000;

const GIB = 1_073_741_824;
const inOrder = createSerialChain();

interface VpnAccessRecord {
  /** "true" or "false". */
  access: string | null;
  /** Milliseconds since the epoch. */
  validUntil: string | null;
  /** Until when the plan may have renewed by itself, in milliseconds or "Infinity"; 0 where it can't, or hasn't. */
  renewsUntil: string | null;
}

/** The last record, while the device has no room for it. */
let unstored: (VpnAccessRecord & { isSameSession(): boolean }) | null = null;

/** What the subscription, raw or normalised, allows. */
export function resolveSubscriptionAccess(input: unknown): SubscriptionAccess {
  const subscription = normalizeSubscription(input);
  if (!subscription) return { ...NO_ACCESS };
  const { isActive, isTrial, expiresAt } = subscription;
  const status = subscription.status || (isTrial ? 'trial' : isActive ? 'paid' : 'expired');
  const trialEnd = parseValidDate(subscription.trialEndsAt ?? (isTrial ? expiresAt : null));
  const traffic = trafficFigures(subscription);
  return {
    hasAccess: isActive,
    canConnect: (subscription.canConnect ?? isActive) && !traffic.trafficExhausted,
    daysLeft: subscription.daysLeft,
    isTrial,
    trialEnded: !isActive && trialEnd !== null && trialEnd.getTime() <= Date.now(),
    status,
    expiresAt,
    isFreeTier: status === 'free',
    ...traffic,
  };
}

export function hasVpnSubscriptionAccess(subscription: unknown): boolean {
  return resolveSubscriptionAccess(subscription).hasAccess;
}

/** The end of the access that somebody paid for, in milliseconds; 0 where there is none. */
export function paidUntil(subscription: unknown): number {
  const { hasAccess, isTrial, isFreeTier, expiresAt } = resolveSubscriptionAccess(subscription);
  if (!hasAccess || isTrial || isFreeTier) return 0;
  return parseValidDate(expiresAt)?.getTime() ?? Infinity;
}

/** Whether used-up traffic must be there again by now: its month is over. The connection's gate finds out. */
export function isTrafficBack(subscription: Subscription | null): boolean {
  const resetAt = subscription?.trafficExhausted ? parseValidDate(subscription.trafficResetAt) : null;
  return resetAt !== null && resetAt.getTime() <= Date.now();
}

/** True for a user who could not sign in again: no e-mail address and no Telegram account. */
export function isUnboundGuest(user: Pick<User, 'email' | 'telegramId'> | null | undefined): boolean {
  return isBlank(user?.email) && isBlank(user?.telegramId);
}

export function shouldShowGuestTrialUi(user: User | null | undefined, subscription: unknown): boolean {
  const { isTrial, hasAccess } = resolveSubscriptionAccess(subscription);
  return isUnboundGuest(user) && isTrial && hasAccess;
}

/**
 * Records whether the tunnel may run and until when, for the connection's gate and the native side.
 * Nothing given means that it may not. A record of an earlier session is never written.
 */
export function persistVpnSubscriptionAccess(
  input: unknown,
  /** The service has just answered this: it knows better than the device's clock whether the time has run out. */
  { isNews = false }: { isNews?: boolean } = {},
): Promise<void> {
  const isSameSession = storage.sameSession();
  return inOrder(async () => {
    if (!isSameSession()) return;
    const subscription = normalizeSubscription(input);
    const access = resolveSubscriptionAccess(subscription);
    const endText = access.isFreeTier ? subscription?.trafficResetAt : subscription?.expiresAt;
    const end = parseValidDate(endText)?.getTime() ?? 0;
    const isLate = end <= Date.now();
    const isHeld = isNews && isLate && (access.canConnect || access.trafficExhausted);
    const until = isHeld ? Date.now() + NEWS_HOLD_MS : end;
    // An old copy of a plan whose time is over knows nothing of what the service has said since.
    const isOutdated = subscription !== null && isLate && !isNews;
    const known = isOutdated ? await readVpnAccessRecord().catch(() => null) : null;
    if (known && Number(known.validUntil) > end) return;

    const record = {
      // Not `allowed`: whether the time has run out is judged when the record is read.
      access: String(access.canConnect),
      validUntil: String(until),
      renewsUntil: isOutdated ? (known?.renewsUntil ?? '0') : String(renewalLimit(subscription, end)),
    };
    const tunnelEnd = tunnelMayRunUntil(record);
    // Once its time is over, used-up traffic may be there again.
    const allowed = (access.canConnect || until <= Date.now()) && tunnelEnd > Date.now();
    try {
      await store(record, isSameSession);
    } finally {
      const reason = allowed ? 'allowed' : access.trafficExhausted ? 'traffic_limit' : 'subscription_expired';
      if (isSameSession()) tellNativeSide(allowed, reason, allowed ? tunnelEnd : until);
    }
  });
}

/** The service has answered, and not confirmed the account: from here on its silence renews no plan. */
export function denyRenewal(): Promise<void> {
  const isSameSession = storage.sameSession();
  return inOrder(async () => {
    const record = await readVpnAccessRecord();
    if (isSameSession()) await store({ ...record, renewsUntil: '0' }, isSameSession);
  });
}

async function store(record: VpnAccessRecord, isSameSession: () => boolean): Promise<void> {
  const entries = [
    [APP_STORAGE_KEYS.vpnAccessRenewsUntil, record.renewsUntil],
    [VPN_ACCESS_VALID_UNTIL_KEY, record.validUntil],
    [VPN_SUBSCRIPTION_ACCESS_KEY, record.access],
  ] as const;
  try {
    for (const [key, value] of entries) {
      if (!isSameSession()) return;
      await storage.setString(key, value ?? '');
    }
    unstored = null;
  } catch (error) {
    unstored = { ...record, isSameSession };
    throw error;
  }
}

/**
 * The native side ends a tunnel without asking anybody, so it leaves a plan that renews by itself the days in which
 * that may happen.
 */
export function tunnelMayRunUntil({ validUntil, renewsUntil }: VpnAccessRecord): number {
  const end = Number(validUntil) || 0;
  const latest = Math.max(end, Date.now()) + RENEWAL_DAYS_MS;
  return Math.max(end, Math.min(Number(renewsUntil) || 0, latest));
}

function renewalLimit(subscription: Subscription | null, end: number): number {
  const { canConnect, trafficExhausted, hasAccess, isFreeTier, isTrial } =
    resolveSubscriptionAccess(subscription);
  // Used-up traffic is there again when its month is over.
  if (!canConnect && !trafficExhausted) return 0;
  if (isFreeTier) return Infinity;
  return hasAccess && !isTrial && subscription?.autoRenew === true ? end + RENEWAL_DAYS_MS : 0;
}

/** What was last recorded for whoever is signed in here. */
export async function readVpnAccessRecord(): Promise<VpnAccessRecord> {
  if (unstored?.isSameSession()) return unstored;
  const [access, validUntil, renewsUntil] = await Promise.all([
    storage.getString(VPN_SUBSCRIPTION_ACCESS_KEY),
    storage.getString(VPN_ACCESS_VALID_UNTIL_KEY),
    storage.getString(APP_STORAGE_KEYS.vpnAccessRenewsUntil),
  ]);
  return { access, validUntil, renewsUntil };
}

/** The record decides; the native copy only helps while the application is closed. */
function tellNativeSide(
  allowed: boolean,
  reason: 'allowed' | 'subscription_expired' | 'traffic_limit',
  until: number,
): void {
  try {
    Promise.resolve(BackgroundSyncNativeModule?.setVpnAccessState?.(allowed, reason, until)).catch(
      () => undefined,
    );
  } catch {
    // The record decides without the native copy.
  }
}

const NO_ACCESS: SubscriptionAccess = {
  hasAccess: false,
  canConnect: false,
  daysLeft: 0,
  isTrial: false,
  trialEnded: false,
  status: 'none',
  expiresAt: null,
  isFreeTier: false,
  trafficLimitBytes: 0,
  trafficRemainingBytes: 0,
  trafficUsedRatio: 0,
  trafficExhausted: false,
};

function trafficFigures(subscription: Subscription) {
  const { trafficLimitBytes, trafficLimitGb, trafficRemainingBytes, trafficUsedRatio } = subscription;
  const limit = Math.max(0, trafficLimitBytes ?? (trafficLimitGb ?? 0) * GIB);
  const remaining = Math.max(0, trafficRemainingBytes ?? limit);
  const usedRatio = trafficUsedRatio ?? (limit > 0 ? (limit - remaining) / limit : 0);
  return {
    trafficLimitBytes: limit,
    trafficRemainingBytes: remaining,
    trafficUsedRatio: Math.min(1, Math.max(0, usedRatio)),
    trafficExhausted: subscription.trafficExhausted ?? false,
  };
}

function isBlank(value: unknown): boolean {
  return value === null || value === undefined || String(value).trim() === '';
}
