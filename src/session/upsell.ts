/*
 * Works out how urgently to ask for payment and whether a reminder is due. `resolveUpsellState`
 * derives what screens show from the account alone, without storage. Reminders take another path:
 * days or traffic choose a milestone key, and that key then leads to a snooze and to a flag in
 * storage. The flag is read here but not written. Callers pass the milestone key around, as the
 * snooze functions add their own prefix.
 */
import type { Subscription, SubscriptionAccess, User } from '@/core/records';
import { readFlag } from '@/core/flags';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { resolveSubscriptionAccess, shouldShowGuestTrialUi } from '@/core/subscription';
import { isWithinNext } from '@/tools/dates';
import { useAuth } from './useAuth';

/**
 * Shares of the traffic allowance, where 1 means all of it; a ratio equal to a threshold already
 * counts as reaching it.
 */
export const TRAFFIC_SOFT_RATIO = 0.5;
export const TRAFFIC_WARN_RATIO = 0.8;

const HOUR_MS = 3_600_000;
/**
 * Must not be shorter than the longest snooze handed out, 24 hours, or `isSaveAccessSnoozed` would
 * drop a valid one. The limit also keeps a clock that was set back from stretching a snooze.
 */
const LONGEST_SNOOZE_MS = 24 * HOUR_MS;

export type UpsellUrgency = 'none' | 'soft' | 'medium' | 'hard';

export interface UpsellState {
  needsUpsell: boolean;
  hasVpnAccess: boolean;
  bannerDaysLeft: number;
  showUpsellBanner: boolean;
  urgency: UpsellUrgency;
  canSnoozeSaveAccess: boolean;
  isGuestMode: boolean;
  trialDaysLeft: number;
  access: SubscriptionAccess;
}

/** How urgently screens ask the user to pay. */
export function useUpsellState(): UpsellState {
  const { subscription, user, initialSubscriptionSyncPending } = useAuth();
  return resolveUpsellState(subscription, user, initialSubscriptionSyncPending);
}

export function resolveUpsellState(
  subscription: Subscription | null,
  user: User | null,
  isSyncPending = false,
): UpsellState {
  const access = resolveSubscriptionAccess(subscription);
  // Until the account was read, the subscription may be a placeholder that looks like an ended trial.
  const urgency = isSyncPending ? 'none' : urgencyOf(access);
  // A pending sync holds back `needsUpsell` and the banner only. The other fields are still
  // derived from the subscription at hand, even if it is a placeholder.
  return {
    needsUpsell: !access.hasAccess && !isSyncPending,
    hasVpnAccess: access.canConnect,
    bannerDaysLeft: access.daysLeft,
    showUpsellBanner: urgency !== 'none',
    urgency,
    canSnoozeSaveAccess: access.isFreeTier
      ? !access.trafficExhausted && getSaveAccessSnoozeRatio(access.trafficUsedRatio) > 0
      : access.isTrial && access.daysLeft > 0,
    isGuestMode: shouldShowGuestTrialUi(user, subscription),
    trialDaysLeft: access.daysLeft,
    access,
  };
}

/**
 * The order of the checks matters: access silences everything, then the free tier is judged by
 * traffic and never reaches the trial rules. On the free tier without access, 0.85 used gives
 * "medium", 0.5 gives "soft" and 0.49 gives "none".
 */
function urgencyOf(access: SubscriptionAccess): UpsellUrgency {
  const { isTrial, daysLeft, trafficUsedRatio } = access;
  if (access.hasAccess) return 'none';
  if (access.isFreeTier) {
    if (access.trafficExhausted) return 'hard';
    if (trafficUsedRatio >= TRAFFIC_WARN_RATIO) return 'medium';
    return trafficUsedRatio >= TRAFFIC_SOFT_RATIO ? 'soft' : 'none';
  }
  if (access.trialEnded || (isTrial && daysLeft <= 0)) return 'hard';
  return isTrial && daysLeft !== 1 && daysLeft <= 3 ? 'soft' : 'medium';
}

/** Which reminder of a running-out trial belongs to this many days; null when none does. */
export function saveAccessMilestoneStorageKey(daysLeft: number): string | null {
  // Negative days share the key of day 0, so an ended trial doesn't get a new reminder with each
  // day that passes.
  if (daysLeft <= 0) return `${APP_STORAGE_KEYS.saveAccessMilestone}0`;
  return [1, 2, 3].includes(daysLeft) ? `${APP_STORAGE_KEYS.saveAccessMilestone}${daysLeft}` : null;
}

/** Each traffic period has its own reminders. */
export function saveAccessTrafficMilestoneStorageKey(
  usedRatio: number,
  resetAt?: string | null,
): string | null {
  // The first step reached wins: 0.85 misses 1, meets 0.8 and gives "80". Below 0.5 nothing
  // matches and the key is null.
  const step = TRAFFIC_STEPS.find(([ratio]) => usedRatio >= ratio)?.[1];
  return step ? `${APP_STORAGE_KEYS.saveAccessTraffic}${step}:${resetAt || 'current'}` : null;
}

/**
 * Must stay in falling order; with 0.5 first, a ratio of 0.85 would stop at "50".
 */
const TRAFFIC_STEPS = [
  [1, '100'],
  [TRAFFIC_WARN_RATIO, '80'],
  [TRAFFIC_SOFT_RATIO, '50'],
] as const;

export function saveAccessSnoozeStorageKey(milestoneKey: string): string {
  return `${APP_STORAGE_KEYS.saveAccessSnooze}${milestoneKey}`;
}

/** Hours for which a reminder may be put off. */
export function getSaveAccessSnoozeHours(daysLeft: number): number {
  if (daysLeft <= 0) return 0;
  return daysLeft === 1 ? 12 : 24;
}

/**
 * Gives hours, not a ratio: 24 at 0.6, 12 at 0.85, and 0 at 1, where the reminder can't be put
 * off.
 */
export function getSaveAccessSnoozeRatio(usedRatio: number): number {
  if (usedRatio >= 1) return 0;
  return usedRatio >= TRAFFIC_WARN_RATIO ? 12 : 24;
}

export async function setSaveAccessSnooze(milestoneKey: string, hours: number): Promise<void> {
  // Stores the moment when the snooze ends, not its length, so it runs on while the application is
  // closed.
  const until = new Date(Date.now() + hours * HOUR_MS).toISOString();
  await storage.setString(saveAccessSnoozeStorageKey(milestoneKey), until);
}

export async function isSaveAccessSnoozed(milestoneKey: string): Promise<boolean> {
  const key = saveAccessSnoozeStorageKey(milestoneKey);
  const stored = await storage.getString(key);
  if (!stored) return false;
  if (isWithinNext(LONGEST_SNOOZE_MS, Date.parse(stored))) return true;
  // Whatever doesn't end within the next day no longer counts, and is removed at the first look.
  await storage.remove(key);
  return false;
}

export function shouldShowSaveAccessModal(daysLeft: number): Promise<boolean> {
  return isDue(saveAccessMilestoneStorageKey(daysLeft));
}

export function shouldShowSaveAccessModalForTraffic(
  usedRatio: number,
  resetAt?: string | null,
): Promise<boolean> {
  return isDue(saveAccessTrafficMilestoneStorageKey(usedRatio, resetAt));
}

async function isDue(milestoneKey: string | null): Promise<boolean> {
  // No milestone means nothing is due. A snooze holds a reminder back whatever its flag says; once
  // it is over, the flag decides.
  if (!milestoneKey || (await isSaveAccessSnoozed(milestoneKey))) return false;
  return !(await readFlag(milestoneKey));
}
