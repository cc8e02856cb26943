/*
 * Derives the texts of the account screen from the user, the subscription and the session: name,
 * access, payment method and renewal note. The functions keep no state, and apart from the
 * translator they work only on what they are passed, so the order of calls doesn't matter. Inside
 * each one the order of the checks matters, since the first match decides. Missing records are
 * allowed and lead to the fallback texts.
 */
import type { Subscription, User } from '@/core/records';
import { resolveSubscriptionAccess } from '@/core/subscription';
import { formatBytes, formatDate, formatNumber, formatSubscriptionEnd } from '@/i18n/formatting';
import type { Translate } from '@/i18n/useTranslation';
import type { SessionState } from '@/session/types';
import { getDeviceBrandName, isDeviceDerivedName, NOBODY } from '@/session/userName';

/** The name that the user gave; one from the service or made from the device doesn't count. */
export function chosenName(user: User | null): string {
  const name = (user?.name ?? '').trim();
  // An empty string stands for no chosen name, so callers can go on with ||.
  return name === NOBODY || isDeviceDerivedName(user) ? '' : name;
}

/**
 * The first text that isn't empty wins. A guest therefore never gets as far as the device brand,
 * the email or the Telegram id, and the last entry asks for a name instead of showing one.
 */
export function displayName(user: User | null, isGuestView: boolean, t: Translate): string {
  return (
    chosenName(user) ||
    (isGuestView && t('settings.guestAccess')) ||
    (isDeviceDerivedName(user) && getDeviceBrandName(user)) ||
    user?.email?.split('@')[0] ||
    user?.telegramId ||
    t('profile.addNameTitle')
  );
}

export interface AccessDescription {
  /** Whether a plan is worth offering, and how urgently. */
  kind: 'paid' | 'limited' | 'ended';
  title: string;
  body: string;
  chip: { text: string; tone: 'good' | 'warn' };
}

/**
 * Free access is settled first, because it is measured in traffic and not in days. Of the rest,
 * lost access comes before the trial, so an ended trial reads as ended; whatever remains counts as
 * paid.
 */
export function describeAccess(subscription: Subscription | null, t: Translate): AccessDescription {
  const access = resolveSubscriptionAccess(subscription);
  const { hasAccess, isFreeTier, isTrial, trafficExhausted } = access;
  // A negative count is shown as 0.
  const days = Math.max(0, access.daysLeft);
  if (isFreeTier) {
    const remaining = formatBytes(access.trafficRemainingBytes, 1);
    // Used-up traffic alone doesn't end the access: while it is still granted, the kind stays
    // limited and only the body and the chip's tone tell of the traffic.
    const hasEnded = trafficExhausted && !hasAccess;
    return {
      kind: hasEnded ? 'ended' : 'limited',
      title: t(hasEnded ? 'settings.freeTrafficEnded' : 'profile.freeChip'),
      body: trafficExhausted
        ? t('settings.freeTrafficEnded')
        : t('settings.freeTrafficLeft', { remaining, limit: formatBytes(access.trafficLimitBytes, 1) }),
      chip: { text: remaining, tone: trafficExhausted ? 'warn' : 'good' },
    };
  }
  const chip = {
    text: `${days} ${t('common.daysShort')}`,
    tone: isTrial ? ('warn' as const) : ('good' as const),
  };
  if (!hasAccess) {
    const title = t(isTrial ? 'settings.trialEnded' : 'profile.accessInactive');
    return { kind: 'ended', title, body: t('profile.noAccessSub'), chip };
  }
  if (isTrial) {
    const body = t('profile.trialDaysLeft', { n: days });
    return { kind: 'limited', title: t('profile.trialChip'), body, chip };
  }
  // Access without an end date gets a general text instead of a date.
  const end = subscription?.expiresAt;
  const body = end
    ? t('profile.activeUntil', { date: formatSubscriptionEnd(end) })
    : t('profile.accessReady');
  return { kind: 'paid', title: t('profile.accessActive'), body, chip };
}

/** Whether a payment method is saved, without which renewal can't be switched on. */
export function hasSavedMethod(subscription: Subscription | null): boolean {
  const { renewalSummary, cardLast4, paymentMethodType } = subscription ?? {};
  // The summary's word is final when there is one, even if it is false: with false and the card
  // digits 4242 the result is false. Only a missing value lets the card digits or the method type
  // decide.
  return renewalSummary?.payment_method_available ?? Boolean(cardLast4 || paymentMethodType);
}

export function paymentMethodText(subscription: Subscription | null, t: Translate): string {
  const { paymentMethodType, cardLast4, cardNetwork } = subscription ?? {};
  // Checked before the digits, so a subscription with both is shown as SBP.
  if (paymentMethodType === 'sbp') return t('profile.sbpConnected');
  if (cardLast4) return `${cardNetwork || t('common.card')} •••• ${cardLast4}`;
  return t(hasSavedMethod(subscription) ? 'profile.savedPaymentMethod' : 'profile.notLinked');
}

/** An amount in kopecks, which are written with both digits or not at all. */
export const chargeText = (minor: number) => formatNumber(minor / 100, 2, minor % 100 ? 2 : 0);

/** What stands under the renewal switch. */
export function renewalNote(
  { subscription, userRole, subscriptionOwner }: Pick<SessionState, RenewalFields>,
  t: Translate,
): string | undefined {
  // Comes before everything else, because a child can't change the renewal, whatever the
  // subscription says.
  if (userRole === 'child') {
    // The owner is named only if explicitly someone else and with a name that isn't empty;
    // otherwise the general text is used.
    const owner = subscriptionOwner?.is_self === false && subscriptionOwner.display_name;
    return owner ? t('devices.sharedSubscriptionOwner', { owner }) : t('profile.ownerManagesSubscription');
  }
  if (subscription?.appleSubscriptionActive) return t('storekit.manage');
  // With renewal off, a note appears only if a payment method is still needed. With one saved
  // there is nothing to explain.
  if (!subscription?.autoRenew) {
    return hasSavedMethod(subscription) ? undefined : t('profile.autoRenewNoCardSub');
  }
  const percent = subscription.retentionDiscountPercent;
  // A discount of 0 or none falls through to the details of the next charge.
  if (percent) return t('profile.autoRenewNextDiscount', { percent });
  const { enabled, amount_minor, next_charge_at, period_days } = subscription.renewalSummary ?? {};
  // The amount is checked by type and not by truth, so a charge of 0 is still announced, while a
  // missing date or period leaves the note out.
  if (!enabled || !next_charge_at || !period_days || typeof amount_minor !== 'number') return undefined;
  return t('profile.renewalNextCharge', {
    amount: chargeText(amount_minor),
    date: formatDate(next_charge_at),
    days: period_days,
  });
}

type RenewalFields = 'subscription' | 'userRole' | 'subscriptionOwner';
