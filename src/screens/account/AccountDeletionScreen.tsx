/*
 * Draws how an account's deletion request stands and lets the owner make one after a confirmation.
 * The state comes from two sources, the status query and the answer to a request sent from here,
 * which are merged into one `status` before anything is drawn. That merged value picks the card
 * with the receipt, the button to ask, the wait or the failure. An answer counts for the session
 * it was sent in, so both the epoch and a same-session check guard it.
 */
import { useFocusEffect, useNavigation } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { apiService } from '@/api/apiService';
import type { AccountDeletionStatus } from '@/api/endpoints/account';
import { APP_STORE_SUBSCRIPTIONS_URL, APPLE_SIGN_IN_HELP_URL } from '@/core/appleLinks';
import { APP_CONFIG } from '@/core/config';
import { openExternal } from '@/core/openExternal';
import { storage } from '@/core/storage';
import { useTranslation } from '@/i18n/useTranslation';
import { showAlert } from '@/platform/alerts';
import { Text } from '@/platform/text';
import { useAccountDeletionQuery } from '@/queries/accountDeletion';
import { isPlaceholderUser } from '@/session/placeholders';
import { useAuth } from '@/session/useAuth';
import { useSessionEpoch } from '@/session/useForSession';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTopBar } from '@/ui/CRTopBar';
import { LiveRegion } from '@/ui/LiveRegion';
import { LoadFailure } from '@/ui/LoadFailure';
import { useRedesignTokens } from '@/ui/redesign';
import { Fonts } from '@/ui/tokens';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { Waiting } from '@/ui/Waiting';

/** Asks the service to delete the account, and shows how far the request is. */
export function AccountDeletionScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { user, subscription, userRole } = useAuth();
  const epoch = useSessionEpoch();
  // A member's session belongs to the owner's account, which is the owner's to delete.
  const isMember = userRole === 'child';
  // Stays undefined without a user, for a placeholder and for a member, and the focus effect below
  // then asks for nothing.
  const userId = user && !isPlaceholderUser(user) && !isMember ? String(user.id) : undefined;
  const { data, isError, isFetching, isPaused, isPending, refetch } = useAccountDeletionQuery(userId, epoch);
  // Reads the status again on every return to the screen, since it may have moved on in the
  // meantime. With `cancelRefetch: false` a fetch already under way is joined instead of being
  // dropped and started anew.
  useFocusEffect(
    useCallback(() => {
      if (userId !== undefined) void refetch({ cancelRefetch: false });
    }, [userId, refetch]),
  );

  const { busy, run } = useOneAtATime();
  // Null means that nothing was sent; an entry whose `status` is null means that a request was
  // sent and not confirmed. The epoch ties the entry to its session, so one left from an earlier
  // session is ignored below.
  const [sent, setSent] = useState<{ epoch: number; status: AccountDeletionStatus | null } | null>(null);
  const [isLinkBroken, setLinkBroken] = useState(false);
  const result = sent?.epoch === epoch ? sent : null;
  // A request known to the query wins, then the answer to the one just sent, then the query's data
  // without a request. If the query still says "no request" while the answer carries one, the
  // answer is shown. After a failed attempt `result.status` is null and the query's data stays, so
  // the button remains for another try.
  const status = data?.request ? data : (result?.status ?? data);
  // The service may have taken a request whose answer was lost: once it is shown, nothing has failed.
  const hasFailed = isLinkBroken || (!status?.request && (isError || result?.status === null));

  // Takes the session check made when the question was opened, not a new one, so the question, the
  // call and its answer all belong to one session.
  const request = (isCurrent: () => boolean) =>
    run(async () => {
      // Clears the last outcome first; otherwise the message of a failed attempt would stand
      // beside the new one.
      setSent(null);
      const answer = await apiService.accountDeletion(true);
      // A successful answer without a `request` in it is stored as null as well and counts as a
      // failure. The session is checked again because it can change during the await.
      if (isCurrent()) setSent({ epoch, status: answer.success && answer.data.request ? answer.data : null });
    });
  const ask = () => {
    const isCurrent = storage.sameSession();
    // The question stays open when a link signs in another account, which must not be deleted by its answer.
    const confirm = () => void (isCurrent() && request(isCurrent));
    showAlert(t('accountDeletion.title'), t('accountDeletion.confirm'), [
      { text: t('common.cancel'), style: 'cancel' },
      { text: t('accountDeletion.submit'), style: 'destructive', onPress: confirm },
    ]);
  };
  // Returns the press handler rather than opening at once, so it can be used as
  // `onPress={open(url)}`. An earlier link failure is cleared before the new try, and a rejection
  // raises it again.
  const open = (url: string) => () => {
    setLinkBroken(false);
    openExternal(url).catch(() => setLinkBroken(true));
  };

  // The order of the branches matters: a member is answered first, then an existing request, then
  // a status that still allows one. A paused query can stay pending for as long as there is no
  // network, so it falls to the failure with a retry instead of the wait. The alert underneath
  // needs a status or a member because `LoadFailure` already carries the same text.
  return (
    <CRScreen>
      <CRTopBar title={t('accountDeletion.title')} onBack={() => navigation.goBack()} />
      <CRCard style={{ gap: 10 }}>
        <CRText tone="primary">{t('accountDeletion.explanation')}</CRText>
        <CRText>{t('accountDeletion.retention')}</CRText>
        {subscription?.appleSubscriptionActive ? (
          <>
            <CRText>{t('accountDeletion.appleBilling')}</CRText>
            <CRButton kind="ghost" title={t('storekit.manage')} onPress={open(APP_STORE_SUBSCRIPTIONS_URL)} />
          </>
        ) : null}
      </CRCard>
      {isMember ? (
        <CRText>{t('profile.ownerManagesSubscription')}</CRText>
      ) : status?.request ? (
        <Request status={status} open={open} />
      ) : status ? (
        <>
          <CRText>{t('accountDeletion.time', { days: status.target_days })}</CRText>
          <CRButton kind="danger" title={t('accountDeletion.submit')} loading={busy} onPress={ask} />
        </>
      ) : isPending && !isPaused ? (
        <Waiting />
      ) : (
        <LoadFailure
          text={t('accountDeletion.error')}
          isRetrying={isFetching}
          onRetry={() => void refetch()}
        />
      )}
      {hasFailed && (status || isMember) ? (
        <LiveRegion role="alert">
          <CRText tone="danger">{t('accountDeletion.error')}</CRText>
        </LiveRegion>
      ) : null}
      <CRButton kind="ghost" title={t('about.privacyPolicy')} onPress={open(APP_CONFIG.privacyUrl)} />
    </CRScreen>
  );
}

interface RequestProps {
  /**
   * Must have `request` set, which the screen checks before it draws the card.
   */
  status: AccountDeletionStatus;
  open: (url: string) => () => void;
}

/**
 * Shows the receipt and the way to follow the request. Completion is tested before the due date,
 * so a finished request no longer promises a day. The date is the first ten characters of
 * `due_at`: "2026-03-04T12:00:00Z" would give "2026-03-04".
 */
function Request({ status, open }: RequestProps) {
  const { t } = useTranslation();
  const { ink } = useRedesignTokens();
  const { status: state, due_at, receipt } = status.request!;
  // The receipt goes behind the `#`, a part of the address that a browser does not send to the
  // server. Encoding keeps characters such as `&` or `#` in it from being read as part of the
  // address.
  const statusUrl = `${APP_CONFIG.accountDeletionUrl}/status#receipt=${encodeURIComponent(receipt)}`;
  return (
    <CRCard style={{ gap: 10 }}>
      <LiveRegion>
        <CRText tone="primary" strong>
          {state === 'completed'
            ? t('accountDeletion.completed')
            : due_at
              ? t('accountDeletion.accepted', { date: due_at.slice(0, 10) })
              : t('accountDeletion.acceptedWithoutDate')}
        </CRText>
      </LiveRegion>
      <CRText>{t('accountDeletion.keepReceipt')}</CRText>
      <Text selectable style={{ color: ink, fontFamily: Fonts.mono, fontSize: 13, lineHeight: 18 }}>
        {receipt}
      </Text>
      <CRButton kind="soft" title={t('accountDeletion.status')} onPress={open(statusUrl)} />
      {status.apple_linked ? (
        <>
          <CRText>{t('accountDeletion.appleSignIn')}</CRText>
          <CRButton
            kind="ghost"
            title={t('accountDeletion.appleSignInHelp')}
            onPress={open(APPLE_SIGN_IN_HELP_URL)}
          />
        </>
      ) : null}
    </CRCard>
  );
}
