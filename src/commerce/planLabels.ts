import { inOwnDirection } from '@/i18n/formatting';
import type { TextKey } from '@/i18n/textKey';
import type { Translate } from '@/i18n/useTranslation';

/** The backend names its plans in Russian; these have names of their own in every language. */
const NAME_OF_COUNT = new Map<number, TextKey>([
  [1, 'plans.fallback.solo'],
  [2, 'plans.fallback.duo'],
  [5, 'plans.fallback.family'],
  [10, 'plans.fallback.max'],
]);

/** Price lists and offers have two names for some terms. */
const ALIASES = new Map([
  ['1m', 'month'],
  ['12m', 'year'],
]);

export function termOf(periodId: string): string {
  return ALIASES.get(periodId) ?? periodId;
}

const NAME_OF_PERIOD = new Map<string, TextKey>([
  ['month', 'plans.periodMonth'],
  ['3m', 'plans.period3m'],
  ['year', 'plans.periodYear'],
]);

interface NamedPlan {
  devices?: number;
  title?: string;
}

export function localizedPlanTitle(
  t: Translate,
  language: string | undefined,
  { devices, title }: NamedPlan,
): string | undefined {
  const key = NAME_OF_COUNT.get(devices ?? 0);
  const isRussian = language?.split('-')[0] === 'ru';
  if (key && !isRussian) return t(key);
  return title?.trim() || (key && t(key));
}

/** Plan and term in one line; nothing for a term without a name. */
export function planOrderLabel(
  t: Translate,
  language: string | undefined,
  order: NamedPlan & { period: string },
): string | undefined {
  const period = planPeriodName(t, order.period);
  if (!period) return undefined;
  const title = localizedPlanTitle(t, language, order);
  if (title) return `${title} · ${period}`;
  return order.devices ? t('checkout.orderDevices', { period, n: order.devices }) : period;
}

export function planPeriodName(t: Translate, periodId: string): string | undefined {
  const key = NAME_OF_PERIOD.get(termOf(periodId));
  return key && inOwnDirection(t(key));
}
