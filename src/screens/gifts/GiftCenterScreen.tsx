/*
 * Draws the gift centre from two queries, the shop's catalogue and the account's own orders, and
 * decides by role, build and payment policy which parts appear. Both are asked again on focus: the
 * catalogue only after a failure, the orders on every return. A pull refreshes them together, and
 * while either is paused for lack of a network the spinner is held back.
 */
import { useFocusEffect, useNavigation } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { isAppStoreBuild } from '@/core/paymentPolicy';
import { isTextKey } from '@/i18n/i18n';
import { useTranslation } from '@/i18n/useTranslation';
import { GIFT_CATALOG_QUERY_KEY, useGiftCatalogQuery, useMyGiftsQuery } from '@/queries/gifts';
import { queryClient } from '@/queries/queryClient';
import { useStorePaymentPolicy } from '@/queries/useStorePaymentPolicy';
import { useAuth } from '@/session/useAuth';
import { CRCard } from '@/ui/CRCard';
import { CRChip } from '@/ui/CRChip';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRRefreshControl } from '@/ui/CRRefreshControl';
import { CRRow } from '@/ui/CRRow';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTopBar } from '@/ui/CRTopBar';
import { LoadFailure } from '@/ui/LoadFailure';
import { Waiting } from '@/ui/Waiting';
import { GiftHead } from './GiftHead';
import { GiftShop } from './GiftShop';
import { Present } from './Present';

/** Where everything about gifts begins: buying one, redeeming one, and those that were bought. */
export function GiftCenterScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { userRole } = useAuth();
  const { canUseYooKassa } = useStorePaymentPolicy();
  // Guests and invited members get no list of orders; any other role, 'unknown' included, is
  // treated as an owner.
  const ownsGifts = userRole !== 'guest' && userRole !== 'child';
  const catalog = useGiftCatalogQuery();
  const myGifts = useMyGiftsQuery(ownsGifts);
  // Taken out because the query object changes between renders, while refetch keeps its identity
  // and so does not set off the focus effect again.
  const { refetch } = catalog;
  // The status is read from the cache at the moment of focus. Were it a dependency, a failure
  // would rerun the effect on a focused screen and ask again at once, over and over.
  useFocusEffect(
    useCallback(() => {
      // A guest, who is refused the catalogue, may have saved the account since.
      if (queryClient.getQueryState(GIFT_CATALOG_QUERY_KEY)?.status === 'error') void refetch();
    }, [refetch]),
  );
  const [isRefreshing, setRefreshing] = useState(false);
  // Without a network the queries wait for one, perhaps for hours.
  const isWaiting = catalog.isPaused || myGifts.isPaused;
  // refetch resolves even when the request fails, so the flag is cleared once both have settled. A
  // paused query does not settle, and isRefreshing then stays true until the network is back. The
  // role is checked again because refetch would run a disabled query too.
  const refresh = async () => {
    setRefreshing(true);
    await Promise.all([refetch(), ownsGifts && myGifts.refetch()]);
    setRefreshing(false);
  };

  return (
    <CRScreen
      bottomInset={16}
      refreshControl={
        <CRRefreshControl refreshing={isRefreshing && !isWaiting} onRefresh={() => void refresh()} />
      }
    >
      <CRTopBar title={t('gifts.title')} onBack={() => navigation.goBack()} />
      <GiftHead picture={<Present />} title={t('gifts.heroTitle')} body={t('gifts.heroBody')} />
      {isAppStoreBuild ? null : (
        <CRCard padding={0} style={styles.rows}>
          <CRRow
            icon="key"
            label={t('gifts.haveCode')}
            sub={t('gifts.haveCodeSub')}
            onPress={() => navigation.navigate('GiftRedeem')}
            last
          />
        </CRCard>
      )}
      {canUseYooKassa ? (
        <GiftShop catalog={catalog} isMember={userRole === 'child'} />
      ) : (
        <CRCard>
          <CRText>
            {t(isAppStoreBuild ? 'storekit.giftCodeUnavailable' : 'storekit.giftPurchaseUnavailable')}
          </CRText>
        </CRCard>
      )}
      {ownsGifts ? <MyGifts query={myGifts} /> : null}
    </CRScreen>
  );
}

/**
 * The refetch on focus passes cancelRefetch as false, so it joins a request already running
 * instead of starting it over, and opening the screen costs one request.
 */
function MyGifts({
  query: { data: orders = [], isLoading, isError, isPaused, isFetching, refetch },
}: {
  query: ReturnType<typeof useMyGiftsQuery>;
}) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  // A status without a translation gives undefined, so the row goes without its second text rather
  // than showing a raw key. 'ready' is looked up as gifts.orderStatus.ready.
  const statusText = (status: string) => {
    const key = `gifts.orderStatus.${status}`;
    return isTextKey(key) ? t(key) : undefined;
  };
  // A payment may have ended since, on its own page or after it was closed.
  useFocusEffect(useCallback(() => void refetch({ cancelRefetch: false }), [refetch]));
  // The order of the cases matters. Orders already loaded outlast a failed or paused refetch: two
  // known gifts stay listed. With none known, failure is tested before emptiness, so that a list
  // that could not be loaded is not presented as an empty one.
  return (
    <View style={styles.section}>
      <View style={styles.caption}>
        <CREyebrow>{t('gifts.myGifts')}</CREyebrow>
        {orders.length > 0 ? <CRChip>{orders.length}</CRChip> : null}
      </View>
      {isLoading ? (
        <Waiting />
      ) : (isError || isPaused) && orders.length === 0 ? (
        <LoadFailure text={t('common.networkError')} isRetrying={isFetching} onRetry={() => void refetch()} />
      ) : orders.length === 0 ? (
        <CRCard>
          <CRText>{t('gifts.noGiftsYet')}</CRText>
        </CRCard>
      ) : (
        <CRCard padding={0} style={styles.rows}>
          {orders.map(({ id, days, status }, index) => (
            <CRRow
              key={id}
              icon="gift"
              label={t('gifts.daysGift', { days })}
              sub={statusText(status)}
              onPress={() => navigation.navigate('GiftSuccess', { orderId: id })}
              last={index === orders.length - 1}
            />
          ))}
        </CRCard>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  rows: { paddingHorizontal: 16 },
  section: { gap: 10, marginTop: 8 },
  caption: { minHeight: 26, flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
});
