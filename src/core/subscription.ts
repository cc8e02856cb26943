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
 * How long access that the service has just confirmed holds where the device's clock says that it is over. The
 * account is read again before that.
 */
const NEWS_HOLD_MS = 3_600_000;

const GIB = 1_073_741_824;
const inOrder = createSerialChain();

interface VpnAccessRecord {
  /** "true" or "false". */
  access: string | null;
  /** Milliseconds since the epoch. */
  validUntil: string | null;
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
    const until = isNews && access.canConnect && isLate ? Date.now() + NEWS_HOLD_MS : end;
    const allowed = access.canConnect && until > Date.now();

    const record = { access: String(access.canConnect), validUntil: String(until) };
    try {
      await storage.setString(VPN_ACCESS_VALID_UNTIL_KEY, record.validUntil);
      if (!isSameSession()) return;
      // Not `allowed`: whether the time has run out is judged when the record is read.
      await storage.setString(VPN_SUBSCRIPTION_ACCESS_KEY, record.access);
      unstored = null;
    } catch (error) {
      unstored = { ...record, isSameSession };
      throw error;
    } finally {
      const reason = access.trafficExhausted ? 'traffic_limit' : allowed ? 'allowed' : 'subscription_expired';
      if (isSameSession()) tellNativeSide(allowed, reason, until);
    }
  });
}

/** What was last recorded for whoever is signed in here. */
export async function readVpnAccessRecord(): Promise<VpnAccessRecord> {
  if (unstored?.isSameSession()) return unstored;
  const [access, validUntil] = await Promise.all([
    storage.getString(VPN_SUBSCRIPTION_ACCESS_KEY),
    storage.getString(VPN_ACCESS_VALID_UNTIL_KEY),
  ]);
  return { access, validUntil };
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
