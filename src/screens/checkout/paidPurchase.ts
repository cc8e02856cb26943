/*
 * Puts a finished purchase into words for display, by looking up text keys for its plan and
 * payment method and translating them. Missing or unknown values fall back to defaults instead of
 * failing.
 */
import { termOf } from '@/commerce/planLabels';
import { inOwnDirection, orderPrice } from '@/i18n/formatting';
import type { TextKey } from '@/i18n/textKey';
import type { Translate } from '@/i18n/useTranslation';
import type { PaySuccessRouteParams } from '@/navigation/routes';

/** What each term is called. Some of the names count the devices that such a plan usually has. */
const PLANS = new Map<string, { key: TextKey; devices?: number }>([
  ['month', { key: 'paySuccess.planMonth' }],
  ['year', { key: 'paySuccess.planYear' }],
  ['1m', { key: 'paySuccess.plan1mDevices1', devices: 1 }],
  ['3m', { key: 'paySuccess.plan3mDevices3', devices: 3 }],
  ['12m', { key: 'paySuccess.plan12mDevices3', devices: 3 }],
  ['addon', { key: 'growth.addonTitle' }],
]);

const METHODS = new Map<string, TextKey>([
  ['sbp', 'common.sbp'],
  ['sberbank', 'common.sberPay'],
  ['bank_card', 'common.card'],
]);

/** A purchase in words. */
export function describePurchase(params: PaySuccessRouteParams | undefined, t: Translate) {
  const { planId = 'year', amountRub = 0, devices = 1, method = '' } = params ?? {};
  // An unknown plan borrows the year's name, while isMonth and isAddon below still go by the
  // original planId.
  const named = PLANS.get(planId) ?? PLANS.get('year')!;
  const label = inOwnDirection(t(named.key));
  // Keeps what stands before the first '·', or the whole name if there is none.
  const period = inOwnDirection(t(named.key).split('·')[0]!.trim());
  // '3m' bought for 5 devices differs from the usual 3, so the count is written after the term.
  // Names without a usual count stay as they are.
  const isOther = named.devices !== undefined && named.devices !== devices;
  return {
    plan: isOther ? `${period} · ${t('paySuccess.devicesShort', { n: devices })}` : label,
    period,
    amount: `${amountRub > 0 ? orderPrice(amountRub) : 0} ₽`,
    method: t(METHODS.get(method) ?? 'common.yooKassa'),
    isMonth: termOf(planId) === 'month',
    isAddon: planId === 'addon',
  };
}
