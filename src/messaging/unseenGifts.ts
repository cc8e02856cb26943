import { findUnseenGifts } from '@/commerce/giftAttempts';
import { storage } from '@/core/storage';
import { i18n } from '@/i18n/i18n';
import { navigateRoot } from '@/navigation/navigate';
import { showAlert } from '@/platform/alerts';

/** The gifts that somebody was told of since the application started. Who signs in again may not have read it. */
const told = new Set<string>();

/** Tells of gifts that were paid for while nobody looked; true while others may still be paid. */
export async function tellOfUnseenGifts(): Promise<boolean> {
  const isSameSession = storage.sameSession();
  // What can't be found out now is asked about again the next time.
  const gifts = await findUnseenGifts().catch(() => []);
  for (const { id, days, status } of gifts) {
    const news = `${storage.getSessionEpoch()} ${id}`;
    if (status !== 'ready' || told.has(news)) continue;
    told.add(news);
    const open = () => {
      if (isSameSession()) navigateRoot('GiftSuccess', { orderId: id });
    };
    // Without a button of its own, it outlives its window.
    showAlert(i18n.t('gifts.readyTitle'), i18n.t('gifts.readyBody', { days }), undefined, open);
  }
  return gifts.some(({ status }) => status === 'pending');
}
