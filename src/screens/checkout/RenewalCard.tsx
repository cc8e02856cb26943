/*
 * Shows the automatic renewal switch with its price text and the consent wording. The card keeps
 * no state of its own: a change goes to the parent through `onChange`, and the switch follows when
 * `isOn` comes back changed.
 */
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { CRCard } from '@/ui/CRCard';
import { CRSwitch } from '@/ui/CRSwitch';
import { CRText } from '@/ui/CRText';

interface RenewalCardProps {
  /** What a renewal costs, and for how long. */
  text: string;
  /**
   * The parent must update this after `onChange`, or the switch keeps its old value.
   */
  isOn: boolean;
  /** Absent while it can't be changed. */
  onChange?: (isOn: boolean) => void;
}

/** The choice about paying again by itself. */
export function RenewalCard({ text, isOn, onChange }: RenewalCardProps) {
  const { t } = useTranslation();
  // Without `onChange` the switch gets no handler and is dimmed to half opacity, so it still shows
  // the current choice.
  return (
    <CRCard padding={14} style={styles.card}>
      <View style={styles.row}>
        <View style={styles.texts}>
          <CRText tone="primary" strong style={styles.title}>
            {t('checkout.autoRenewTitle')}
          </CRText>
          <CRText style={styles.detail}>{text}</CRText>
        </View>
        <View style={!onChange && styles.locked}>
          <CRSwitch value={isOn} onValueChange={onChange} accessibilityLabel={t('checkout.autoRenewTitle')} />
        </View>
      </View>
      <CRText style={styles.detail}>{t('checkout.autoRenewConsent')}</CRText>
    </CRCard>
  );
}

const styles = StyleSheet.create({
  card: { gap: 6 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1 },
  locked: { opacity: 0.5 },
  title: { fontSize: 16, lineHeight: 21 },
  detail: { fontSize: 13, lineHeight: 18 },
});
