/*
 * Lists the payments of an account under a total of what was paid. One query feeds the screen, and
 * its state picks among failure, placeholder, list and an empty notice. Pulling down and pressing
 * retry share one refresh, whose progress is tracked apart from the query. Amounts, labels and
 * totals are worked out by helpers, while the rows here choose icon and colour by status.
 */
import { useNavigation } from '@react-navigation/native';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { PaymentHistoryItem } from '@/api/commerceRecords';
import { useTranslation } from '@/i18n/useTranslation';
import { usePaymentHistoryQuery } from '@/queries/account';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRRefreshControl } from '@/ui/CRRefreshControl';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { LoadFailure } from '@/ui/LoadFailure';
import { useRedesignTokens } from '@/ui/redesign';
import { Shimmer } from '@/ui/Shimmer';
import { SvgIcon } from '@/ui/SvgIcon';
import { describePayment, paidTotals } from './paymentRows';

export function PayHistoryScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { data: payments, isError, isPaused, refetch } = usePaymentHistoryQuery();
  // True while a refresh the user asked for is under way, so a fetch the query starts by itself
  // does not turn the wheel.
  const [isAsked, setAsked] = useState(false);
  // Without a network the query waits for one, perhaps for hours: no reason to show the wheel.
  const isRefreshing = isAsked && !isPaused;
  // `refetch` resolves even when the read fails, as it does not throw by default, so the flag is
  // cleared after a failure too. The failure itself reaches the screen through `isError`.
  const refresh = async () => {
    setAsked(true);
    await refetch();
    setAsked(false);
  };

  // The error is tested first, so a failed read shows the failure even if earlier payments are
  // still held. A pause counts as a failure just when there is nothing to show: offline with a
  // loaded list keeps the list, offline without one offers the retry. An empty array is a loaded
  // history and leads to the notice with the plans.
  return (
    <CRScreen
      bottomInset={16}
      refreshControl={<CRRefreshControl refreshing={isRefreshing} onRefresh={() => void refresh()} />}
    >
      <CRTopBar title={t('payHistory.title')} onBack={() => navigation.goBack()} />
      {isError || (!payments && isPaused) ? (
        <LoadFailure
          title={t('payHistory.unavailable')}
          text={t('payHistory.refreshHint')}
          isRetrying={isRefreshing}
          onRetry={() => void refresh()}
        />
      ) : !payments ? (
        <LoadingHistory />
      ) : payments.length > 0 ? (
        <History payments={payments} />
      ) : (
        <Notice title={t('payHistory.noPayments')} text={t('payHistory.emptySub')}>
          <CRButton title={t('common.choosePlan')} onPress={() => navigation.navigate('Plans')} />
        </Notice>
      )}
    </CRScreen>
  );
}

/**
 * Expects a list with at least one payment, as the empty case is handled by the screen. The line
 * is drawn above every row but the first, so three payments have two lines between them.
 */
function History({ payments }: { payments: readonly PaymentHistoryItem[] }) {
  const { t } = useTranslation();
  const { line } = useRedesignTokens();
  // Gets the whole list, failed payments included, and does the selecting itself.
  const { text, count } = paidTotals(payments);
  return (
    <>
      <CRCard style={styles.total}>
        <CREyebrow>{t('payHistory.totalPaid')}</CREyebrow>
        <CRTitle size="lg">{text}</CRTitle>
        <CRText>{t('payHistory.successfulCount', { n: count })}</CRText>
      </CRCard>
      <CRCard padding={0} style={styles.rows}>
        {payments.map((payment, index) => (
          <View key={payment.id} style={index > 0 && { borderTopWidth: 1, borderTopColor: line }}>
            <Payment payment={payment} />
          </View>
        ))}
      </CRCard>
    </>
  );
}

/**
 * One row: the mark on the left tells the status by icon and colour, the texts and the amount come
 * from `describePayment`.
 */
function Payment({ payment }: { payment: PaymentHistoryItem }) {
  const { t } = useTranslation();
  const tokens = useRedesignTokens();
  const { label, details, amount } = describePayment(payment, t);
  const isPaid = payment.status === 'succeeded';
  // Any status other than succeeded or pending gets the cross, so a failed and a cancelled payment
  // look alike here and differ by their texts. `as const` keeps each triple a tuple with a literal
  // icon name, which the destructuring needs to give each variable its own type.
  const [icon, tone, wash] = isPaid
    ? (['check', tokens.good, tokens.goodWash] as const)
    : payment.status === 'pending'
      ? (['clock', tokens.warn, tokens.warnWash] as const)
      : (['x', tokens.danger, tokens.dangerWash] as const);
  // A paid amount has the ordinary ink colour; an unpaid one takes the colour of its mark, so that
  // it does not read as money spent.
  return (
    <View style={styles.row}>
      <View style={[styles.mark, { backgroundColor: wash }]}>
        <SvgIcon name={icon} size={18} color={tone} />
      </View>
      <View style={styles.texts}>
        <CRText strong tone="primary">
          {label}
        </CRText>
        <CRText tone="tertiary" style={styles.details}>
          {details}
        </CRText>
      </View>
      <CRText strong style={{ color: isPaid ? tokens.ink : tone }}>
        {amount}
      </CRText>
    </View>
  );
}

/**
 * Uses the same cards and row styles as `History`, so the layout shifts little when the payments
 * arrive. The three rows are a fixed number and say nothing about how many payments there are.
 */
function LoadingHistory() {
  const { t } = useTranslation();
  return (
    <>
      <CRCard style={styles.total}>
        <CREyebrow>{t('payHistory.totalPaid')}</CREyebrow>
        <Shimmer width="50%" height={28} />
        <CRText>{t('payHistory.loadingPayments')}</CRText>
      </CRCard>
      <CRCard padding={0} style={styles.rows}>
        {[0, 1, 2].map((row) => (
          <View key={row} style={styles.row}>
            <Shimmer width={36} height={36} borderRadius={18} />
            <View style={[styles.texts, styles.placeholder]}>
              <Shimmer width="60%" height={16} />
              <Shimmer width="40%" height={12} />
            </View>
          </View>
        ))}
      </CRCard>
    </>
  );
}

interface NoticeProps {
  title: string;
  text: string;
  /**
   * Placed under the text; the empty history passes its button to the plans here.
   */
  children: React.ReactNode;
}

function Notice({ title, text, children }: NoticeProps) {
  return (
    <CRCard style={styles.notice}>
      <CRTitle size="sm">{title}</CRTitle>
      <CRText>{text}</CRText>
      {children}
    </CRCard>
  );
}

/**
 * The side padding sits on `rows` while the card itself has none, so the lines between payments
 * keep 18 from the card's edges. `placeholder` follows `texts` in the style array, so its gap of 8
 * replaces the 2.
 */
const styles = StyleSheet.create({
  total: { gap: 6 },
  rows: { paddingHorizontal: 18 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 14 },
  mark: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, gap: 2 },
  placeholder: { gap: 8 },
  details: { fontSize: 12, lineHeight: 17 },
  notice: { gap: 10 },
});
