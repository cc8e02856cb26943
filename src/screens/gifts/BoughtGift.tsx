/*
 * Shows a paid gift order either as a present ready to give away or as one already activated, with
 * status picking between the two. The order's code, once there is one, brings up the tag and sets
 * off the effect that ends the purchase attempt kept for that order. While the gift is ready,
 * Delivery adds a hint and a button that goes through useGiftRotation to invalidate the link.
 */
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import type { GiftOrder } from '@/api/commerceRecords';
import { endGiftAttempt } from '@/commerce/giftAttempts';
import { useTranslation } from '@/i18n/useTranslation';
import { navigateMainTab } from '@/navigation/navigate';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { IconDisc } from '@/ui/IconDisc';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { GiftHead } from './GiftHead';
import { GiftTag } from './GiftTag';
import { Present } from './Present';
import { useGiftRotation } from './useGiftRotation';

interface BoughtGiftProps {
  order: GiftOrder;
  status: 'ready' | 'redeemed';
}

/** A gift that has been paid for, to give away; or what became of it. */
export function BoughtGift({ order, status }: BoughtGiftProps) {
  const { t } = useTranslation();
  const isReady = status === 'ready';
  const { id, code } = order;
  // An order without a code leaves its attempt alone; the effect runs again when the code arrives
  // or the order changes.
  useEffect(() => {
    if (!code) return;
    // A function rather than a promise, so that the first catch can call it a second time. If that
    // fails as well, the last catch ends the chain without an unhandled rejection.
    const end = () => endGiftAttempt(id);
    // Left behind by a store that was busy for a moment, the attempt would show this code for the next friend's.
    end()
      .catch(end)
      .catch(() => undefined);
  }, [id, code]);
  // The tag depends on the code and not on the status, so an activated gift that still carries its
  // code shows it too.
  return (
    <>
      {isReady ? (
        <GiftHead
          picture={<Present size={144} />}
          title={t('gifts.readyTitle')}
          body={t('gifts.readyBody', { days: order.days })}
        />
      ) : (
        <GiftHead
          picture={<IconDisc name="check" good style={styles.disc} />}
          title={t('gifts.alreadyActivatedTitle')}
          body={t('gifts.alreadyActivatedBody')}
        />
      )}
      {code ? <GiftTag order={order} code={code} isReady={isReady} /> : null}
      {isReady ? <Delivery orderId={id} /> : null}
      <CRButton
        kind={isReady ? 'soft' : 'solid'}
        title={t('common.done')}
        onPress={() => navigateMainTab('Profile')}
      />
    </>
  );
}

/** How the gift reaches somebody, and the way out when it reached the wrong one. */
function Delivery({ orderId }: { orderId: string }) {
  const { t } = useTranslation();
  const { inkDim } = useRedesignTokens();
  const { isRotating, confirmRotate } = useGiftRotation(orderId);
  return (
    <>
      <View style={styles.hint}>
        <SvgIcon name="info" size={18} color={inkDim} />
        <CRText style={styles.hintText}>{t('gifts.recipientHint')}</CRText>
      </View>
      <CRButton
        kind="ghost"
        size="md"
        icon="refresh-cw"
        title={t('gifts.invalidateLink')}
        loading={isRotating}
        onPress={confirmRotate}
      />
    </>
  );
}

const styles = StyleSheet.create({
  disc: { marginBottom: 0 },
  hint: { flexDirection: 'row', gap: 10, paddingHorizontal: 4 },
  hintText: { flex: 1, fontSize: 13, lineHeight: 19 },
});
