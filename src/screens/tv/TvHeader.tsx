import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { TvButton } from './TvButton';
import { TvText } from './TvText';

/** The way back, which has the focus first, and what the panel is about. */
export function TvHeader({ title, onBack }: { title: string; onBack: () => void }) {
  const { t } = useTranslation();
  return (
    <View style={styles.row}>
      <TvButton preferred title={t('common.back')} onPress={onBack} />
      <TvText kind="title">{title}</TvText>
    </View>
  );
}

const styles = StyleSheet.create({ row: { flexDirection: 'row', alignItems: 'center', gap: 20 } });
