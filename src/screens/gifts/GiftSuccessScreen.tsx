/*
 * Follows one bought gift from the awaited payment to the tag that can be handed over. The order
 * query is told whether the minute of patience still runs, and its result picks one of three
 * views: `Waiting`, `Problem` or `BoughtGift`. A retry from the waiting view starts a new minute
 * and reads at once, while a retry from the problem view just reads again.
 */
import { useNavigation, useRoute, type RouteProp } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import type { RouteParams } from '@/navigation/routes';
import { MY_GIFTS_QUERY_KEY, useGiftOrderQuery } from '@/queries/gifts';
import { queryClient } from '@/queries/queryClient';
import { useCloseForNextAccount } from '@/screens/shared/startOver';
import { CRButton } from '@/ui/CRButton';
import { CRScreen } from '@/ui/CRScreen';
import { CRTopBar } from '@/ui/CRTopBar';
import { IconDisc } from '@/ui/IconDisc';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { BoughtGift } from './BoughtGift';
import { GiftHead } from './GiftHead';

/** One gift that the account bought: first its payment is awaited, then it is there to be given. */
export function GiftSuccessScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { orderId } = useRoute<RouteProp<RouteParams, 'GiftSuccess'>>().params;
  useCloseForNextAccount();
  const patience = usePatience();
  const {
    data: order,
    isPending,
    isError,
    isPaused,
    isFetching,
    refetch,
  } = useGiftOrderQuery(orderId, !patience.isOver);
  const status = order?.status;

  useEffect(() => {
    // The list of the account's gifts may still show the old status.
    if (status === 'ready' || status === 'redeemed') {
      // Not awaited: this screen doesn't depend on the list, which is merely marked as out of
      // date.
      void queryClient.invalidateQueries({ queryKey: MY_GIFTS_QUERY_KEY });
    }
  }, [status]);

  // A known pending status comes before `isError`, so a failed read in between doesn't interrupt
  // the waiting. A paused query without data skips the first branch and ends in `Problem`, because
  // offline nothing is known about the payment.
  return (
    <CRScreen bottomInset={16}>
      <CRTopBar title={t('gifts.giftReady')} onBack={() => navigation.goBack()} />
      {(isPending && !isPaused) || status === 'pending' ? (
        <Waiting
          isOver={patience.isOver}
          onRetry={() => {
            // Renewing lets the query go on waiting; the explicit refetch gives an answer now.
            patience.renew();
            void refetch();
          }}
        />
      ) : isError || !order || (status !== 'ready' && status !== 'redeemed') ? (
        <Problem
          status={isError ? undefined : status}
          isRetrying={isFetching}
          onRetry={() => void refetch()}
        />
      ) : (
        <BoughtGift order={order} status={status} />
      )}
    </CRScreen>
  );
}

const PATIENCE_MS = 60_000;

/** For how long a payment is awaited before the user is told to come back later. */
function usePatience() {
  // An object and not a plain boolean: each renewal is a new reference, so the effect below runs
  // again and its timer starts from zero.
  const [round, setRound] = useState({ isOver: false });
  useEffect(() => {
    if (round.isOver) return;
    const timer = setTimeout(() => setRound({ isOver: true }), PATIENCE_MS);
    // Clears the timer on leaving the screen and before another round, so an old timer can't end a
    // new minute.
    return () => clearTimeout(timer);
  }, [round]);
  return { isOver: round.isOver, renew: () => setRound({ isOver: false }) };
}

function Waiting({ isOver, onRetry }: { isOver: boolean; onRetry: () => void }) {
  const { t } = useTranslation();
  const { accent } = useRedesignTokens();
  // Once the minute is over the spinner gives way to a clock and a retry button.
  if (isOver) {
    return (
      <>
        <GiftHead
          picture={<IconDisc name="clock" style={styles.disc} />}
          title={t('gifts.orderStatus.pending')}
          body={t('gifts.giftPendingBody')}
        />
        <CRButton title={t('common.retry')} onPress={onRetry} />
      </>
    );
  }
  return (
    <LiveRegion style={styles.waiting}>
      <GiftHead
        picture={<ActivityIndicator size="large" color={accent} style={styles.spinner} />}
        title={t('gifts.preparingGift')}
        body={t('gifts.preparingGiftSub')}
      />
    </LiveRegion>
  );
}

interface ProblemProps {
  /**
   * Undefined when the read failed, which leads to the general title even if an older status is
   * known.
   */
  status: string | undefined;
  isRetrying: boolean;
  onRetry: () => void;
}

function Problem({ status, isRetrying, onRetry }: ProblemProps) {
  const { t } = useTranslation();
  // Just these two statuses have a title of their own here. Any other, such as one that the
  // service adds later, gets the load error instead of a text key that may not exist.
  const isEnded = status === 'canceled' || status === 'refunded';
  return (
    <>
      <GiftHead
        picture={<IconDisc name="alert-circle" danger style={styles.disc} />}
        title={t(isEnded ? `gifts.orderStatus.${status}` : 'gifts.loadOrderError')}
      />
      <CRButton title={t('common.retry')} loading={isRetrying} onPress={onRetry} />
    </>
  );
}

const styles = StyleSheet.create({
  disc: { marginBottom: 0 },
  waiting: { marginTop: 48 },
  spinner: { height: 60 },
});
