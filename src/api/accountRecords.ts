import { dateText } from '@/tools/dates';
import {
  asRecord,
  firstPresent,
  numberFrom,
  textOf,
  withoutAbsent,
  type JsonRecord,
} from '@/tools/jsonRecord';
import type { AccountSession, MobileMe, SessionRole, Subscription } from '@/core/records';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { computeDaysLeftFromExpiresAt, normalizeSubscription } from '@/core/subscriptionRecord';
import { normalizeUser } from '@/core/userRecord';

import { api } from './transport';

/** Owners are made by the account session alone: a role text "owner" by itself says nothing. */
export function resolveSessionRole(role: unknown, accountSession: unknown): SessionRole {
  if (role === 'child') return 'child';
  const session = asRecord(accountSession) as Partial<AccountSession> | null;
  if (session?.version === 2 && session.kind === 'identity' && session.canManageAccount === true)
    return 'owner';
  return role === 'guest' ? 'guest' : 'unknown';
}

/** Callers pass the subscription along; it doesn't decide. */
export function resolveAuthRole(role: unknown, _subscription: unknown, accountSession: unknown): SessionRole {
  return resolveSessionRole(role, accountSession);
}

export function normalizeRole(role: unknown, fallback: SessionRole = 'unknown'): SessionRole {
  return role === 'owner' || role === 'child' || role === 'guest' ? role : fallback;
}

/** Notes that an unfinished sign-in has stored both tokens. Before, the refresh token may be the previous account's. */
export const BOTH_TOKENS_STORED = 'tokens';

/** Stores the tokens of a sign-in answer; undefined when it has no access token. */
export async function persistMobileSessionTokens(answer: unknown): Promise<string | undefined> {
  const data = asRecord(answer);
  const accessToken = textOf(firstPresent(data, ['accessToken', 'access_token', 'access', 'token'])).trim();
  const refreshToken = textOf(firstPresent(data, ['refreshToken', 'refresh_token'])).trim();
  // A refresh token alone would take the place of the one that belongs to the session still running.
  if (!accessToken) return undefined;
  const isSameSession = storage.sameSession();
  const note = (progress: string) => storage.setString(APP_STORAGE_KEYS.unfinishedSignIn, progress);
  // Not waited for here: the store takes one call after another.
  const found = storage.getString(APP_STORAGE_KEYS.unfinishedSignIn).catch(() => null);
  // A process that ends from here on, before the session has changed, leaves the wipe to the next start. Where there
  // is no room for this note, the tokens aren't stored either: that start would mix the accounts.
  try {
    await note('true');
    api.holdBack(accessToken);
    if (isSameSession()) await storage.setAuthToken(accessToken);
  } catch (error) {
    // The previous session goes on, with nothing to finish but a sign-in that has stored its tokens before this one. A
    // note that was given up may still be written.
    const isUnfinished = (await found) === BOTH_TOKENS_STORED && isSameSession();
    await note(isUnfinished ? BOTH_TOKENS_STORED : '').catch(() => undefined);
    throw error;
  }
  if (!refreshToken || !isSameSession()) return accessToken;
  try {
    await storage.setRefreshToken(refreshToken);
    if (isSameSession()) await note(BOTH_TOKENS_STORED);
  } catch {
    // With its access token stored, the new account is the one signed in here: to report a failure would be wrong.
    // Whoever enters its session stores both tokens once more.
  }
  return accessToken;
}

/** Stores both tokens, unless somebody logs out in between: the refresh token would stay behind. */
export async function storeTokens(accessToken: string, refreshToken?: string): Promise<void> {
  const isSameSession = storage.sameSession();
  await storage.setAuthToken(accessToken);
  if (refreshToken && isSameSession()) await storage.setRefreshToken(refreshToken);
}

/** The account as "/me/" tells it, its subscription brought up to date with account and entitlements. */
export function normalizeMobileMe(input: unknown): MobileMe | null {
  const data = asRecord(input);
  if (!data) return null;
  const user = asRecord(data.user);
  const entitlements = asRecord(data.entitlements);
  const account = asRecord(data.account);
  if (!user && !data.subscription && !entitlements) return null;

  const subscription = currentSubscription(data, user, account, entitlements);
  const owner = asRecord(data.owner);
  return withoutAbsent<MobileMe>({
    user: normalizeUser(user) ?? { id: subscription.id, telegramId: null, name: 'user' },
    subscription,
    account: account ?? undefined,
    entitlements: entitlements ?? undefined,
    feature_flags: asRecord(data.feature_flags) ?? undefined,
    role: resolveSessionRole(data.role ?? user?.role, data.accountSession),
    owner: owner
      ? {
          id: String(owner.id ?? ''),
          is_self: Boolean(owner.is_self),
          display_name: String(owner.display_name ?? ''),
        }
      : undefined,
  });
}

/** Whether the backend lets a device's access be replaced under the operation journal. */
export function accessOperationSupported(): Promise<boolean> {
  return hasRemoteFlag('mobile_safe_access_replacement_v1');
}

/** Whether the backend lets sign-in identities be managed. */
export function accountIdentitiesSupported(): Promise<boolean> {
  return hasRemoteFlag('mobile_account_identities_v1');
}

async function hasRemoteFlag(name: string): Promise<boolean> {
  try {
    const { data: body } = await api.get('/app-config/', { params: { platform: 'android' }, timeout: 8000 });
    return body?.success === true && body.data?.feature_flags?.[name] === true;
  } catch {
    return false; // not known to be supported is not supported
  }
}

const ACCOUNT_STATUSES = ['trial', 'paid', 'free', 'expired'];

function currentSubscription(
  data: JsonRecord,
  user: JsonRecord | null,
  account: JsonRecord | null,
  entitlements: JsonRecord | null,
): Subscription {
  const sentStatus = textOf(account?.status ?? entitlements?.status).trim();
  const status = ACCOUNT_STATUSES.includes(sentStatus) ? sentStatus : undefined;
  const paysOrTries = status === 'trial' || status === 'paid';
  const expiry = dateText(
    account?.expires_at ??
      entitlements?.expires_at ??
      account?.subscription_ends_at ??
      account?.trial_ends_at,
  );

  const base =
    normalizeSubscription(data.subscription) ??
    normalizeSubscription({
      id: String(user?.id ?? ''),
      telegramId: user?.telegramId ?? null,
      isTrial: status === 'trial',
      isActive: paysOrTries,
      expiresAt: expiry,
      autoRenew: false,
      createdAt: data.server_time,
      deviceCount: numberFrom(entitlements?.devices_used) ?? 0,
      maxDevices: numberFrom(entitlements?.devices_limit) ?? 1,
      status: status ?? 'free',
    })!;

  const isActive = paysOrTries || base.isActive;
  const isTrial = status === 'trial' || base.isTrial;
  const expiresAt = expiry ?? base.expiresAt;
  const trialStartedAt = dateText(account?.trial_started_at) ?? base.trialStartedAt;
  const trialEndsAt = dateText(account?.trial_ends_at) ?? base.trialEndsAt;
  const daysLeft = computeDaysLeftFromExpiresAt(expiresAt);
  const devicesUsed = numberFrom(entitlements?.devices_used);
  const devicesLimit = numberFrom(entitlements?.devices_limit);
  return withoutAbsent<Subscription>({
    ...base,
    isActive,
    is_active: isActive,
    isTrial,
    is_trial: isTrial,
    status: status ?? base.status,
    expiresAt,
    expires_at: expiresAt,
    trialStartedAt,
    trial_started_at: trialStartedAt,
    trialEndsAt,
    trial_ends_at: trialEndsAt,
    daysLeft,
    days_left: daysLeft,
    // What the subscription record itself says about these is out of date.
    canConnect: Boolean(entitlements?.can_connect ?? isActive),
    fullSpeed: Boolean(entitlements?.full_speed ?? isActive),
    speedLimitMbps: numberFrom(entitlements?.speed_limit_mbps) ?? null,
    defaultLocationId: textOf(entitlements?.default_location_id) || null,
    trafficLimitGb: numberFrom(entitlements?.traffic_limit_gb) ?? null,
    trafficLimitBytes: numberFrom(entitlements?.traffic_limit_bytes) ?? null,
    trafficUsedBytes: numberFrom(entitlements?.traffic_used_bytes) ?? null,
    trafficRemainingBytes: numberFrom(entitlements?.traffic_remaining_bytes) ?? null,
    trafficUsedRatio: numberFrom(entitlements?.traffic_used_ratio) ?? null,
    trafficWarning80: Boolean(entitlements?.traffic_warning_80),
    trafficExhausted: Boolean(entitlements?.traffic_exhausted),
    trafficResetAt: dateText(entitlements?.traffic_reset_at),
    deviceCount: devicesUsed ?? base.deviceCount,
    maxDevices: devicesLimit ?? base.maxDevices,
    devicesUsed: devicesUsed ?? base.devicesUsed ?? base.deviceCount,
    devicesLimit: devicesLimit ?? base.devicesLimit ?? base.maxDevices,
  });
}
