/*
 * Turns one row of the plan choice into a selectable price. A row without a quote stays in the
 * list but is disabled and says that the term is unavailable.
 */
import { planPrice } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import type { PlanRow } from './planChoice';
import { PriceChoice, PriceDetail, Savings } from './PriceChoice';

interface PlanOptionProps {
  row: PlanRow;
  title: string;
  isSelected: boolean;
  onPress: () => void;
}

/** One plan with its price for the chosen term. */
export function PlanOption({ row, title, isSelected, onPress }: PlanOptionProps) {
  const { t } = useTranslation();
  // There is room for one note, and a first-month offer goes before savings: with 200 ₽ now and
  // 399 ₽ later, the note names the 399.
  const { plan, amount, offer, savings } = row;
  return (
    <PriceChoice
      title={title}
      details={[t('plans.devicesFull', { count: plan.devices }), !row.quote && t('plans.periodUnavailable')]}
      price={amount === undefined ? undefined : `${planPrice(amount)} ₽`}
      note={
        offer ? (
          <PriceDetail>{t('plans.firstMonthThen', { full: planPrice(offer.oldAmountRub) })}</PriceDetail>
        ) : savings > 0 ? (
          <Savings percent={savings} label={t('plans.savingsAccessibility', { percent: savings })} />
        ) : null
      }
      isSelected={isSelected}
      disabled={!row.quote}
      onPress={onPress}
    />
  );
}
