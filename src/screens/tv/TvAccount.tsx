/*
 * Shows the account side of the TV: the owner's name, the plan's end and device slots, and the
 * buttons for refreshing, sending logs and logging out. The subscription comes from the auth
 * context, while the actions and their errors come from the session controls passed in. The state
 * of a log upload is kept in a hook of its own, whose result is handed to the page as a prop.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { formatSubscriptionEnd } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { useAuth } from '@/session/useAuth';
import { describeManualBundleResult, type ManualBundleResult } from '@/telemetry/manualBundle';
import { useSendDiagnosticLogs } from '../shared/useSendDiagnosticLogs';
import { TvButton } from './TvButton';
import { TvHeader } from './TvHeader';
import { TvPanel } from './TvPanel';
import { TvText } from './TvText';
import type { TvSessionControls } from './useTvSession';

interface TvAccountProps {
  session: TvSessionControls;
  /**
   * Comes from a useLogUpload call above this page; calling the hook in here would drop the result
   * as soon as the page is left.
   */
  logs: ReturnType<typeof useLogUpload>;
  onBack: () => void;
  onLogout: () => void;
}

/** Whose subscription the TV uses, and what can be done about it from here. */
export function TvAccount({ session, logs, onBack, onLogout }: TvAccountProps) {
  const { t } = useTranslation();
  // The busy flag blocks refresh, logs and logout together, whereas a running log upload blocks
  // only its own button.
  const { busy, errorKey, texts } = session;
  const { subscriptionOwner } = useAuth();
  return (
    <View style={styles.page}>
      <TvHeader title={t('common.account')} onBack={onBack} />
      <View style={styles.sides}>
        <TvPanel style={styles.facts}>
          {subscriptionOwner?.display_name ? (
            <TvText kind="heading">{subscriptionOwner.display_name}</TvText>
          ) : null}
          <TvText>{t(texts.account)}</TvText>
          <SubscriptionFacts />
          <TvText tone="secondary">{t('tv.manageOnPhone')}</TvText>
        </TvPanel>
        <View style={styles.actions}>
          <TvButton
            title={t(busy ? 'common.wait' : 'tv.refresh')}
            unavailable={busy}
            onPress={session.refresh}
          />
          <TvButton
            title={t(logs.sending ? 'diagnosticsReport.sending' : 'diagnosticsReport.button')}
            unavailable={busy || logs.sending}
            onPress={logs.send}
          />
          <TvButton title={t('common.logout')} unavailable={busy} onPress={onLogout} />
          {logs.result ? (
            <TvText live kind="label" tone={logs.result.isSent ? 'primary' : 'error'}>
              {logs.result.text}
            </TvText>
          ) : null}
          {errorKey ? (
            <TvText live kind="label" tone="error">
              {t(errorKey)}
            </TvText>
          ) : null}
        </View>
      </View>
    </View>
  );
}

/**
 * Each line appears only when its data is there, so without a subscription this draws nothing.
 */
function SubscriptionFacts() {
  const { t } = useTranslation();
  const { subscription, initialSubscriptionSyncPending } = useAuth();
  // The count may come under either of two names, and the first one that is neither null nor
  // undefined wins. With no devicesLimit, maxDevices 5 and devicesUsed 0, the line tells of 0 used
  // out of 5.
  const limit = subscription?.devicesLimit ?? subscription?.maxDevices;
  const used = subscription?.devicesUsed ?? subscription?.deviceCount;
  // Compared with undefined and not tested for truth, since 0 used slots is a valid number to
  // show. The line also waits for the first sync, so that no outdated count appears.
  const hasSlots = !initialSubscriptionSyncPending && limit !== undefined && used !== undefined;
  return (
    <>
      {subscription?.expiresAt ? (
        <TvText tone="secondary">
          {t('tv.validUntil', { date: formatSubscriptionEnd(subscription.expiresAt) })}
        </TvText>
      ) : null}
      {hasSlots ? <TvText tone="secondary">{t('deviceLimit.slotsUsed', { used, limit })}</TvText> : null}
    </>
  );
}

/** Outlives the page: the user may leave it before the report has its number, and come back for that. */
export function useLogUpload() {
  const { t } = useTranslation();
  // Holds the raw result and not its text, so the message is put into words on each drawing, in
  // the language then in use.
  const [result, setResult] = useState<ManualBundleResult | null>(null);
  const { sending, send } = useSendDiagnosticLogs('android_tv', { onResult: setResult });
  const describe = (given: ManualBundleResult) => {
    const { title, message } = describeManualBundleResult(t, given);
    return { isSent: given.ok, text: `${title}. ${message}` };
  };
  return {
    sending,
    result: result && describe(result),
    send() {
      // Takes the previous message away first; otherwise an old success or failure would stand
      // beside the new upload.
      setResult(null);
      void send();
    },
  };
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, gap: 20 },
  sides: { flexDirection: 'row', alignItems: 'flex-start', gap: 20 },
  facts: { flex: 1 },
  actions: { width: 340, gap: 12 },
});
