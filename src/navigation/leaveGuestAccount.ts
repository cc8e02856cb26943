import { getPendingPurchase } from '@/commerce/hostedCheckout';
import { loadOfflineSession } from '@/core/offlineSession';
import { storage } from '@/core/storage';
import { isUnboundGuest, paidUntil } from '@/core/subscription';
import { i18n } from '@/i18n/i18n';
import { showAlert } from '@/platform/alerts';

/**
 * On the way to another account. A guest finds no way back to what they have paid for here, unless they save the
 * account first.
 */
export async function leaveGuestAccount(leave: () => void, save: () => void): Promise<void> {
  if (!(await hasPaidAsGuest())) return leave();
  showAlert(i18n.t('auth.otherAccountTitle'), i18n.t('auth.paidGuestMessage'), [
    { text: i18n.t('common.cancel'), style: 'cancel' },
    { text: i18n.t('common.continue'), onPress: leave },
    { text: i18n.t('accountAccess.saveAccount'), onPress: save },
  ]);
}

async function hasPaidAsGuest(): Promise<boolean> {
  const [role, account, openPayment] = await Promise.all([
    storage.getUserRole().catch(() => 'unknown'),
    loadOfflineSession(),
    // It may have been paid a moment ago.
    getPendingPurchase().catch(() => 'unreadable'),
  ]);
  // Who joined somebody's subscription has paid for nothing.
  if (role === 'child' || !isUnboundGuest(account?.user)) return false;
  return paidUntil(account?.subscription) > 0 || openPayment !== null;
}
