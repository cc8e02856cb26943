/*
 * Shows one finished check as a row: a status icon, the translated name of the check and a line
 * that says what was found. It's built from the check alone and keeps no state, and the outer View
 * is accessible as a whole, so a screen reader takes name and finding as one element.
 */
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import type { DiagnosticCheck } from '@/telemetry/selfTest';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { TintedIcon } from './TintedIcon';
import { rowFrame } from '@/ui/rowFrame';

interface CheckRowProps {
  check: DiagnosticCheck;
  /** No divider below. */
  last: boolean;
}

/** What one check of the connection has found. */
export function CheckRow({ check, last }: CheckRowProps) {
  const { t } = useTranslation();
  const { line } = useRedesignTokens();
  const { id, status, value } = check;
  // Only the server check shows its measured value: '42' becomes '42 ms'. Without a value it falls
  // back to the text of its status, as other checks do even when they carry a value, such as
  // 'idle' for a skipped tunnel.
  const found =
    id === 'server' && value ? `${value} ${t('common.ms')}` : t(`connectionRepair.status.${status}`);
  return (
    <View accessible style={[rowFrame.row, { borderBottomColor: line }, last && rowFrame.last]}>
      <TintedIcon status={status} />
      <View style={styles.texts}>
        <CRText tone="primary" strong style={styles.title}>
          {t(`connectionRepair.checks.${id}`)}
        </CRText>
        <CRText style={styles.value}>{found}</CRText>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  texts: { flex: 1 },
  title: { fontSize: 15 },
  value: { fontSize: 13, lineHeight: 18 },
});
