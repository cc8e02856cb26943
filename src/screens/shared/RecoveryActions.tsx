/*
 * Offers links for someone who is stuck: contact support, run connection diagnostics and, where
 * allowed, stop the tunnel. All of them, including those under the report, are made by `link`,
 * which gives them a shared lock and a shared failure message. An action therefore signals failure
 * simply by rejecting. The diagnostics link fills `report`, and the report box with its copy and
 * close links is there as long as that text isn't empty.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { APP_CONFIG, SUPPORT_TELEGRAM_URL } from '@/core/config';
import { openExternal } from '@/core/openExternal';
import { useTranslation } from '@/i18n/useTranslation';
import { copyText } from '@/platform/clipboard';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { buildConnectionDiagnosticReport, runConnectionDiagnostics } from '@/telemetry/selfTest';
import { useScrollPage } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { Fonts, radius } from '@/ui/tokens';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { vpnMachine } from '@/vpn/vpnMachine';

interface RecoveryActionsProps {
  allowDisconnect?: boolean;
}

/** Ways out for whoever can't go on by themselves. */
export function RecoveryActions({ allowDisconnect = false }: RecoveryActionsProps) {
  const { t } = useTranslation();
  const { sunken } = useRedesignTokens();
  // The empty string stands for no report. An earlier report stays in view until a new one is
  // ready, and also if the new run fails.
  const [report, setReport] = useState('');
  // One lock for every link: while the diagnostics run, the support links are disabled, too.
  const { busy, run } = useOneAtATime();
  const [failed, setFailed] = useState(false);
  const scrollPage = useScrollPage();

  // Wraps an action so that each press first clears the old failure and then shows a new one if
  // the action rejects. The rejection ends here and doesn't reach `run`. For example, a failed
  // mail link shows the message, and a press on the Telegram link removes it at once.
  const link = (title: string, action: () => Promise<void>) => {
    const act = async () => {
      setFailed(false);
      await action().catch(() => setFailed(true));
    };
    return <Link title={title} disabled={busy} onPress={() => void run(act)} />;
  };

  return (
    <View>
      {link(t('recovery.telegram'), () => openExternal(SUPPORT_TELEGRAM_URL))}
      {link(t('recovery.email'), () => openExternal(`mailto:${APP_CONFIG.supportEmail}`))}
      {link(t('recovery.diagnostics'), async () =>
        setReport(buildConnectionDiagnosticReport(await runConnectionDiagnostics())),
      )}
      {allowDisconnect ? link(t('recovery.disconnect'), disconnect) : null}
      {failed ? (
        <LiveRegion role="alert">
          <CRText tone="danger" style={styles.error}>
            {t('recovery.failed')}
          </CRText>
        </LiveRegion>
      ) : null}
      {report ? (
        <>
          <ScrollView
            nestedScrollEnabled
            // These actions stand low on their page, where a report would appear out of sight.
            onLayout={() => scrollPage('bottom')}
            style={[styles.report, { backgroundColor: sunken }]}
          >
            <Report text={report} />
          </ScrollView>
          <View style={styles.reportActions}>
            {link(t('common.copy'), () => copyText(report))}
            {link(t('common.close'), async () => setReport(''))}
          </View>
        </>
      ) : null}
    </View>
  );
}

/** `vpnMachine.disconnect` doesn't throw when the stop failed; the state tells. */
async function disconnect(): Promise<void> {
  await vpnMachine.disconnect();
  // Turns the outcome into a rejection, which is the one thing `link` understands. The error's
  // text isn't shown; the user reads the general failure message. Any state other than `connected`
  // counts as stopped.
  if (vpnMachine.getSnapshot().state === 'connected') throw new Error('The tunnel still runs');
}

/**
 * The dimming for a disabled link comes before that for a pressed one: 0.48, then 0.7, then 1.
 */
function Link({ title, disabled, onPress }: { title: string; disabled: boolean; onPress: () => void }) {
  const { inkSoft } = useRedesignTokens();
  return (
    <Pressable
      role="button"
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.link, { opacity: disabled ? 0.48 : pressed ? 0.7 : 1 }]}
    >
      <Text style={[styles.linkText, { color: inkSoft }]}>{title}</Text>
    </Pressable>
  );
}

/**
 * Selectable, so that a part of the report can be copied without the link that copies the whole.
 */
function Report({ text }: { text: string }) {
  const { inkSoft } = useRedesignTokens();
  return (
    <Text selectable style={[styles.reportText, { color: inkSoft }]}>
      {text}
    </Text>
  );
}

/**
 * The report is held to a height of 180 and scrolls inside, which keeps its copy and close links
 * near.
 */
const styles = StyleSheet.create({
  link: { minHeight: 44, alignItems: 'center', justifyContent: 'center', paddingHorizontal: 12 },
  linkText: {
    textAlign: 'center',
    fontSize: 14,
    lineHeight: 20,
    fontWeight: '600',
    fontFamily: Fonts.bodySemibold,
  },
  error: { textAlign: 'center', paddingVertical: 8 },
  report: { maxHeight: 180, marginTop: 8, borderRadius: radius.sm },
  // The report's lines are names and values in English, whatever the user's language.
  reportText: { padding: 12, fontSize: 11, lineHeight: 16, fontFamily: Fonts.mono, writingDirection: 'ltr' },
  reportActions: { flexDirection: 'row', justifyContent: 'center', gap: 12 },
});
