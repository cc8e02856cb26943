/*
 * Sums up the findings in one card: an icon for the worst status, a title with the number of
 * issues, a warning when no tunnel protects the user, and the outcome of the last repair. It
 * combines the stored findings with the live VPN session, because the findings alone can be
 * outdated.
 */
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { CRCard } from '@/ui/CRCard';
import { CRChip } from '@/ui/CRChip';
import { useScrollPage } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { LiveRegion } from '@/ui/LiveRegion';
import { useVpnSession } from '@/vpn/useVpn';
import { countIssues, type RepairState } from './connectionRepair';
import { TintedIcon } from './TintedIcon';

/** What the check has found in all, and how a repair ended. */
export function RepairSummary({ state }: { state: RepairState }) {
  const { t } = useTranslation();
  const { result, isChecking, outcome } = state;
  const { isConnected } = useVpnSession();
  // The tunnel may have come up since the check. Where it gave no answer (null), it isn't said to be down.
  const hasConnectedSince = isConnected && result?.vpnState !== 'connected';
  // The comparison with false leaves out both null and a missing result. If the check saw no
  // connection and the session has connected since, the warning goes away; if vpnState was already
  // 'connected' while the module said false, the warning stays.
  const isUnprotected = !isChecking && result?.nativeConnected === false && !hasConnectedSince;
  const scrollPage = useScrollPage();
  const count = countIssues(result);
  const hasFailure = result?.checks.some(({ status }) => status === 'fail');
  const nothingWrong = isUnprotected ? 'skipped' : 'pass';
  // The worst status wins: one 'fail' among three warnings gives 'fail', warnings alone give
  // 'warn'. With no issues but no tunnel either, the icon is the neutral one of 'skipped' instead
  // of the green check.
  const found = count === 0 ? nothingWrong : hasFailure ? 'fail' : 'warn';
  // The previous result stays in the store while a new check runs, so isChecking has to be tested
  // first, or the old count would be shown as current.
  const title = isChecking
    ? t('connectionRepair.checking')
    : count === 0
      ? t('connectionRepair.everythingOkay')
      : t('connectionRepair.issuesFound', { count });
  // A new check or repair first sets the outcome to null, which unmounts its View. The next
  // outcome therefore mounts afresh and its onLayout scrolls up again, even when it is the same as
  // the last.
  return (
    <CRCard style={styles.card}>
      <TintedIcon size="lg" name={isChecking ? 'activity' : undefined} status={isChecking ? 'warn' : found} />
      <LiveRegion style={styles.texts}>
        <CRTitle size="sm">{title}</CRTitle>
        {isUnprotected ? (
          <CRText tone="primary" strong>
            {t('home.unprotected')}
          </CRText>
        ) : null}
        <CRText>{t(isChecking ? 'connectionRepair.heroBody' : 'connectionRepair.resultsBody')}</CRText>
        {outcome ? (
          // On a small phone the button that started the repair stands a page below.
          <View onLayout={() => scrollPage('top')} style={styles.outcome}>
            <CRChip tone={TONES[outcome.kind]}>{t(`connectionRepair.results.${outcome.kind}`)}</CRChip>
          </View>
        ) : null}
        {outcome?.reason ? <CRText tone="danger">{outcome.reason}</CRText> : null}
      </LiveRegion>
    </CRCard>
  );
}

/**
 * Needs an entry for each kind of outcome, as the chip looks its tone up by kind. Being offline is
 * shown as a warning, not as a failed repair.
 */
const TONES = { success: 'good', offline: 'warn', failed: 'danger' } as const;

const styles = StyleSheet.create({
  card: { flexDirection: 'row', gap: 14 },
  texts: { flex: 1, gap: 4 },
  outcome: { alignSelf: 'flex-start', marginTop: 6 },
});
