/*
 * Offers two ways to get help: sending the findings as a support ticket, and uploading the
 * diagnostic logs. The ticket is the parent's work, started through onSend, and its progress and
 * failure come back in the repair state. The logs are handled here by a hook, with their last
 * result in local state. Each way shows its result below its own button and scrolls it into view.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { describeManualBundleResult, type ManualBundleResult } from '@/telemetry/manualBundle';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CREyebrow } from '@/ui/CREyebrow';
import { useScrollPage } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { Fonts } from '@/ui/tokens';
import { useSendDiagnosticLogs } from '../shared/useSendDiagnosticLogs';
import type { RepairState } from './connectionRepair';

/**
 * onSend gives nothing back: whether the sending runs or has failed is read from state.
 */
interface RepairSupportProps {
  state: RepairState;
  onSend: () => void;
}

/** Hands what was found, or the logs, to people who can help. */
export function RepairSupport({ state, onSend }: RepairSupportProps) {
  const { t } = useTranslation();
  const { inkSoft } = useRedesignTokens();
  const { isChecking, isRepairing, isSending, hasSendFailed } = state;
  const scrollPage = useScrollPage();
  // Null means that there is no result to show, either because nothing was sent yet or because a
  // sending is under way.
  const [sentLogs, setSentLogs] = useState<ManualBundleResult | null>(null);
  const logs = useSendDiagnosticLogs('connection_diagnostics', { onResult: setSentLogs });
  // The old result is cleared first, so that its line doesn't stand beside a running upload. It
  // also unmounts LogsLine, so the next result is laid out anew and scrolls into view.
  const sendLogs = () => {
    setSentLogs(null);
    void logs.send();
  };
  // The ticket has to wait for a check or repair, because its report is built from the stored
  // result, which both of them replace. The logs wait for a repair or a ticket, but not for a
  // check. A new sending resets hasSendFailed, so a second failure mounts the alert again and
  // scrolls to it.
  return (
    <View style={styles.group}>
      <CREyebrow>{t('connectionRepair.supportTitle')}</CREyebrow>
      <CRCard style={styles.card}>
        <View style={styles.note}>
          <SvgIcon name="shield" size={20} color={inkSoft} />
          <View style={styles.texts}>
            <CRText tone="primary" strong>
              {t('connectionRepair.privacyTitle')}
            </CRText>
            <CRText style={styles.small}>{t('connectionRepair.privacyBody')}</CRText>
          </View>
        </View>
        <CRButton
          kind="soft"
          icon="send"
          title={t('connectionRepair.sendButton')}
          loading={isSending}
          disabled={isChecking || isRepairing}
          onPress={onSend}
        />
        {hasSendFailed ? (
          <LiveRegion role="alert" onLayout={() => scrollPage('bottom')}>
            <CRText tone="danger">{t('connectionRepair.sendFailed')}</CRText>
          </LiveRegion>
        ) : null}
        <CRButton
          kind="ghost"
          icon="upload"
          title={t('diagnosticsReport.button')}
          loading={logs.sending}
          disabled={isRepairing || isSending}
          onPress={sendLogs}
        />
        {sentLogs ? <LogsLine result={sentLogs} /> : null}
      </CRCard>
    </View>
  );
}

/** The text can be selected, to copy the report's number into a message. */
function LogsLine({ result }: { result: ManualBundleResult }) {
  const { t } = useTranslation();
  const { good, danger } = useRedesignTokens();
  // Successes and failures both get their title and message from here; result.ok decides only the
  // colour.
  const { title, message } = describeManualBundleResult(t, result);
  const scrollPage = useScrollPage();
  return (
    <LiveRegion onLayout={() => scrollPage('bottom')}>
      <Text selectable style={[styles.line, { color: result.ok ? good : danger }]}>
        {`${title}. ${message}`}
      </Text>
    </LiveRegion>
  );
}

const styles = StyleSheet.create({
  group: { gap: 8 },
  card: { gap: 12 },
  note: { flexDirection: 'row', gap: 12 },
  texts: { flex: 1, gap: 2 },
  small: { fontSize: 13, lineHeight: 18 },
  line: { fontSize: 14, lineHeight: 20, fontFamily: Fonts.body },
});
