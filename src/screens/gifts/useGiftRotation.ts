import { apiService } from '@/api/apiService';
import type { GiftOrder } from '@/api/commerceRecords';
import { storage } from '@/core/storage';
import { useTranslation } from '@/i18n/useTranslation';
import { showAlert } from '@/platform/alerts';
import { giftOrderQueryKey, MY_GIFTS_QUERY_KEY } from '@/queries/gifts';
import { queryClient } from '@/queries/queryClient';
import { refusalText } from '@/session/signInErrors';
import { useOneAtATime } from '@/ui/useOneAtATime';

/** Gives the gift another code and link after the user has agreed to lose the old ones. */
export function useGiftRotation(orderId: string) {
  const { t } = useTranslation();
  const { busy, run } = useOneAtATime();

  const rotate = async () => {
    const isSameSession = storage.sameSession();
    const show = (order: GiftOrder) => queryClient.setQueryData(giftOrderQueryKey(orderId), order);
    const oldCode = queryClient.getQueryData<GiftOrder>(giftOrderQueryKey(orderId))?.code;
    const answer = await apiService.rotateGiftOrder(orderId);
    if (!isSameSession()) return;
    if (!answer.success) {
      // The answer may have got lost on its way: then the code on the screen is worth nothing any more.
      const now = await apiService.getGiftOrder(orderId);
      if (!isSameSession()) return;
      if (now.success) show(now.data);
      if (!now.success || now.data.code === oldCode) {
        return showAlert(t('common.error'), refusalText(answer, 'gifts.rotateError', t));
      }
    } else show(answer.data);
    void queryClient.invalidateQueries({ queryKey: MY_GIFTS_QUERY_KEY });
  };

  return {
    isRotating: busy,
    confirmRotate: () =>
      showAlert(t('gifts.rotateTitle'), t('gifts.rotateBody'), [
        { text: t('common.cancel'), style: 'cancel' },
        { text: t('gifts.rotateAction'), style: 'destructive', onPress: () => void run(rotate) },
      ]),
  };
}
