import { getPendingPurchase } from '@/commerce/hostedCheckout';
import { loadOfflineSession } from '@/core/offlineSession';
import { storage } from '@/core/storage';
import { isUnboundGuest, paidUntil } from '@/core/subscription';
import { i18n } from '@/i18n/i18n';
import type { TextKey } from '@/i18n/textKey';
import { showAlert } from '@/platform/alerts';
import { navigateRoot } from './navigate';

let latest: object;

/**
 * On the way to another account. A guest finds no way back to what they have paid for here, unless they save the
 * account first.
 */
export async function leaveGuestAccount(leave: () => void): Promise<void> {
  const mine = (latest = {});
  const messageKey = await whatStaysBehind();
  // Of several presses during that look, only the last one goes on: the user is asked once.
  if (latest !== mine) return;
  if (!messageKey) return leave();
  showAlert(i18n.t('auth.otherAccountTitle'), i18n.t(messageKey), [
    { text: i18n.t('common.cancel'), style: 'cancel' },
    { text: i18n.t('common.continue'), onPress: leave },
    {
      text: i18n.t('accountAccess.saveAccount'),
      onPress: () => navigateRoot('AccountAccess', { intent: 'save' }),
    },
  ]);
}

/** The key of a text about it; null when the account holds nothing that was paid for. */
async function whatStaysBehind(): Promise<TextKey | null> {
  const [role, account, openPayment] = await Promise.all([
    storage.getUserRole().catch(() => 'unknown'),
    loadOfflineSession(),
    // The pending purchase may have been paid a moment ago.
    getPendingPurchase().catch(() => 'unreadable'),
  ]);
  // Who joined somebody's subscription has paid for nothing.
  if (role === 'child' || !isUnboundGuest(account?.user)) return null;
  const hasPaid = paidUntil(account?.subscription) > 0;
  if (hasPaid && account?.subscription?.renewalSummary?.enabled) return 'auth.paidGuestRenews';
  return hasPaid || openPayment ? 'auth.paidGuestMessage' : null;
}
