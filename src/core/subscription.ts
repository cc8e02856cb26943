import { APP_STORAGE_KEYS } from './storageKeys';
import { BackgroundSyncNativeModule } from '@/platform/backgroundSync';
import { parseValidDate } from '@/tools/dates';
import type { Subscription, SubscriptionAccess, User } from './records';
import { quietly } from '@/tools/quietly';
import { createEmitter } from '@/tools/emitter';
import { createSerialChain } from '@/tools/serialChain';
import { storage } from './storage';
import { normalizeSubscription } from './subscriptionRecord';

export const VPN_SUBSCRIPTION_ACCESS_KEY = APP_STORAGE_KEYS.vpnSubscriptionAccess;
export const VPN_ACCESS_VALID_UNTIL_KEY = APP_STORAGE_KEYS.vpnAccessValidUntil;

/** A charge that fails at first is tried again, so that a plan may renew some days late. */
const RENEWAL_DAYS_MS = 3 * 86_400_000;

/** More than a tunnel needs that comes up to ask the service. */
const ASKING_MS = 3_600_000;

const GIB = 1_073_741_824;
const inOrder = createSerialChain();

/** What the service has last said about the access of whoever is signed in; null for what it hasn't said. */
interface VpnAccessRecord {
  /** "true" or "false". */
  access: string | null;
  /** Milliseconds since the epoch. "0" lets nobody connect: the account is changing. */
  validUntil: string | null;
  /** "true" where the access goes on by itself after that: a free plan, or one with auto-renewal. */
  renews: string | null;
}

/** For an answer that names no subscription. */
export const NO_SUBSCRIPTION = {};

const SHUT: VpnAccessRecord = { access: 'false', validUntil: '0', renews: 'false' };

/** The last record, while the device has no room for it. */
let unstored: (VpnAccessRecord & { isSameSession(): boolean }) | null = null;

/** The account stays after all: what has shut the gate in the store no longer counts, even where no store works. */
let isReopened = () => false;

/** Tells whenever the service has said whether there is access. */
export const accessAnswers = createEmitter<boolean>();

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
 * Records what the service has just said, for the connection's gate and the native side. Nothing given shuts the gate
 * while the account changes. What an earlier session was told is never written.
 */
export function persistVpnSubscriptionAccess(answer: unknown): Promise<void> {
  const isSameSession = storage.sameSession();
  const isAnswer = answer !== null && answer !== undefined;
  if (!isAnswer) isReopened = () => false;
  return inOrder(async () => {
    if (!isSameSession()) return;
    const record = isAnswer ? recordOf(answer) : SHUT;
    try {
      await store(record, isSameSession);
    } finally {
      if (isSameSession()) {
        const { canConnect, trafficExhausted } = resolveSubscriptionAccess(answer);
        const refusal = trafficExhausted ? 'traffic_limit' : 'subscription_expired';
        void tellNativeSide(record, canConnect ? null : refusal);
        if (isAnswer) accessAnswers.emit(canConnect);
      }
    }
  });
}

/** The account stays what it was after all: whether it may connect, the service is asked anew. */
export function reopenVpnAccess(): void {
  isReopened = storage.sameSession();
}

function recordOf(answer: unknown): VpnAccessRecord {
  const subscription = normalizeSubscription(answer);
  const { canConnect, isFreeTier, isTrial } = resolveSubscriptionAccess(subscription);
  const end = parseValidDate(isFreeTier ? subscription?.trafficResetAt : subscription?.expiresAt)?.getTime();
  return {
    // Whether the time has run out is judged when the record is read.
    access: String(canConnect),
    // An answer without a date holds for this moment.
    validUntil: String(end || Date.now()),
    renews: String(isFreeTier || (!isTrial && subscription?.autoRenew === true)),
  };
}

async function store(record: VpnAccessRecord, isSameSession: () => boolean): Promise<void> {
  const entries = [
    [APP_STORAGE_KEYS.vpnAccessRenews, record.renews],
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

export async function readVpnAccessRecord(): Promise<VpnAccessRecord> {
  const record = unstored?.isSameSession() ? unstored : await readStored();
  return record.validUntil === SHUT.validUntil && isReopened() ? { ...record, validUntil: null } : record;
}

async function readStored(): Promise<VpnAccessRecord> {
  const [access, validUntil, renews] = await Promise.all([
    storage.getString(VPN_SUBSCRIPTION_ACCESS_KEY),
    storage.getString(VPN_ACCESS_VALID_UNTIL_KEY),
    storage.getString(APP_STORAGE_KEYS.vpnAccessRenews),
  ]);
  return { access, validUntil, renews };
}

type Refusal = 'subscription_expired' | 'traffic_limit';

/**
 * Tells the native side, which can't ask the service and ends tunnels by itself, until when to leave them alone. What
 * the service doesn't refuse at this moment may run, if only to ask.
 */
export function tellNativeSide(
  record: VpnAccessRecord,
  refusal: Refusal | null = record.validUntil === SHUT.validUntil ? 'subscription_expired' : null,
): Promise<void> {
  const until = refusal ? Number(record.validUntil) : tunnelMayRunUntil(record);
  // The record decides; the native copy only helps while the application is closed.
  return quietly(() =>
    BackgroundSyncNativeModule?.setVpnAccessState?.(refusal === null, refusal ?? 'allowed', until),
  );
}

function tunnelMayRunUntil({ access, validUntil, renews }: VpnAccessRecord): number {
  const now = Date.now();
  const end = access === 'true' ? Number(validUntil) || 0 : 0;
  if (access === 'true' && renews === 'true') return Math.max(end, now) + RENEWAL_DAYS_MS;
  return end > now ? end : now + ASKING_MS;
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
