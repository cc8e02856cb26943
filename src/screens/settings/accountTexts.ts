/*
 * Chooses the texts that stand for an account: its name, the line that goes with it, and the line
 * for a guest. Both lines put free-tier traffic ahead of trial days and share one function for it.
 */
import type { SubscriptionAccess, User } from '@/core/records';
import { formatBytes } from '@/i18n/formatting';
import type { Translate } from '@/i18n/useTranslation';
import type { UpsellState } from '@/session/upsell';
import { getDeviceBrandName, getUserDisplayName, isDeviceDerivedName, NOBODY } from '@/session/userName';

type Upsell = Pick<UpsellState, 'access' | 'isGuestMode' | 'hasVpnAccess' | 'trialDaysLeft'>;

export function accountName(user: User | null, isGuest: boolean, t: Translate): string {
  const isDerived = isDeviceDerivedName(user);
  const isNamed = Boolean(user?.name?.trim()) && user?.name !== NOBODY;
  // A guest with a name of their own keeps it. A blank name, NOBODY or a name derived from the
  // device gives the guest text instead.
  if (isGuest && (isDerived || !isNamed)) return t('settings.guestAccess');
  if (!user) return 'Corvath';
  return isDerived ? getDeviceBrandName(user) : getUserDisplayName(user);
}

export function accountLine(
  user: User | null,
  { access, isGuestMode, ...rest }: Upsell,
  t: Translate,
): string {
  // An empty email falls through to the Telegram id, and an empty id to the texts about access,
  // because || skips empty strings where ?? would keep them.
  const address = user?.email || user?.telegramId;
  if (address) return address;
  if (access.isFreeTier) return trafficText(access, t);
  return isGuestMode ? t('settings.trialAccessDays', { n: rest.trialDaysLeft }) : t('settings.vpnProfile');
}

export function guestLine({ access, hasVpnAccess, trialDaysLeft }: Upsell, t: Translate): string {
  if (access.isFreeTier) return trafficText(access, t);
  return hasVpnAccess ? t('settings.trialDaysLeft', { n: trialDaysLeft }) : t('settings.trialEnded');
}

function trafficText(access: SubscriptionAccess, t: Translate): string {
  // Checked first, so amounts are shown only while traffic is not marked as used up.
  if (access.trafficExhausted) return t('settings.freeTrafficEnded');
  return t('settings.freeTrafficLeft', {
    remaining: formatBytes(access.trafficRemainingBytes, 1),
    limit: formatBytes(access.trafficLimitBytes, 1),
  });
}
