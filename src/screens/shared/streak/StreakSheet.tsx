/*
 * Wraps the streak card in a scrollable sheet with a title, a subtitle and a close button. It
 * holds no visibility of its own: the modal and the button both get onClose, and the caller has to
 * answer it by passing `visible` as false.
 */
import { StyleSheet } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import type { Streak } from '@/api/endpoints/telemetry';
import { StreakCard } from './StreakCard';

interface StreakSheetProps {
  visible: boolean;
  streak: Streak;
  onClose: () => void;
}

export default function StreakSheet({ visible, streak, onClose }: StreakSheetProps) {
  const { t } = useTranslation();
  // The title names the sheet for a screen reader and also stands in it as the heading.
  return (
    <AdaptiveModal
      variant="sheet"
      scrollable
      visible={visible}
      onClose={onClose}
      accessibilityLabel={t('streak.title')}
    >
      <CRTitle size="sm" heading>
        {t('streak.title')}
      </CRTitle>
      <CRText style={styles.subtitle}>{t('streak.subtitle')}</CRText>
      <StreakCard streak={streak} />
      <CRButton kind="ghost" title={t('common.close')} onPress={onClose} style={styles.close} />
    </AdaptiveModal>
  );
}

const styles = StyleSheet.create({
  subtitle: { marginTop: 4, marginBottom: 16 },
  close: { marginTop: 16 },
});
