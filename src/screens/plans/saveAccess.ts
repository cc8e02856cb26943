import type { Plan, PlanPeriod } from '@/api/commerceRecords';
import type { SubscriptionAccess } from '@/core/records';
import { storage } from '@/core/storage';
import { parseValidDate } from '@/tools/dates';
import {
  getSaveAccessSnoozeHours,
  getSaveAccessSnoozeRatio,
  saveAccessMilestoneStorageKey,
  saveAccessTrafficMilestoneStorageKey,
  setSaveAccessSnooze,
} from '@/session/upsell';

interface AccessPrice {
  period: PlanPeriod;
  /** Whole percent against paying monthly. */
  saving: number;
}

/** The plan that is offered to whoever is about to lose the access, for a year or a month. */
export function offerAccess(plans: readonly Plan[]): { plan?: Plan; prices: AccessPrice[] } {
  const plan = plans.find(({ featured }) => featured) ?? plans[0];
  const priced = plan?.periods.filter(({ amountRub }) => amountRub > 0);
  const year = priced?.find(({ id }) => id === 'year');
  const month = priced?.find(({ id }) => id === 'month');
  const prices: AccessPrice[] = [];
  if (year) prices.push({ period: year, saving: savingOf(year, month) });
  if (month) prices.push({ period: month, saving: 0 });
  return { plan, prices };
}

export function monthlyPrice({ perMonthRub, amountRub, months }: PlanPeriod): number {
  return perMonthRub > 0 ? perMonthRub : Math.round(amountRub / Math.max(1, months));
}

function savingOf(year: PlanPeriod, month: PlanPeriod | undefined): number {
  const yearly = monthlyPrice(year);
  const monthly = month ? monthlyPrice(month) : 0;
  if (yearly <= 0 || monthly <= 0) return 0;
  return Math.max(0, Math.round((1 - yearly / monthly) * 100));
}

/** When there is free traffic again. Without a date from the service it comes with the next month. */
export function nextTrafficReset(resetAt: string | null | undefined): Date {
  const now = new Date();
  return parseValidDate(resetAt) ?? new Date(now.getFullYear(), now.getMonth() + 1, 1);
}

/** The reminder that the screen stands for; null while none is due. */
export function milestoneOf(
  { isFreeTier, trafficUsedRatio, daysLeft }: SubscriptionAccess,
  trafficResetAt: string | null | undefined,
): string | null {
  return isFreeTier
    ? saveAccessTrafficMilestoneStorageKey(trafficUsedRatio, trafficResetAt)
    : saveAccessMilestoneStorageKey(daysLeft);
}

export async function remindLater(milestone: string, access: SubscriptionAccess): Promise<void> {
  const hours = access.isFreeTier
    ? getSaveAccessSnoozeRatio(access.trafficUsedRatio)
    : getSaveAccessSnoozeHours(access.daysLeft);
  await storage.remove(milestone);
  await setSaveAccessSnooze(milestone, hours);
}
