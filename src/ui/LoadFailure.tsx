import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { CRButton } from './CRButton';
import { CRCard } from './CRCard';
import { CRText } from './CRText';
import { CRTitle } from './CRTitle';

interface LoadFailureProps {
  title?: string;
  text: string;
  /** Another load is running. */
  isRetrying?: boolean;
  disabled?: boolean;
  onRetry: () => void;
}

/** Stands in the place of what could not be loaded. */
export function LoadFailure({ title, text, isRetrying, disabled, onRetry }: LoadFailureProps) {
  const { t } = useTranslation();
  return (
    <CRCard style={styles.card}>
      <View role="alert" aria-live="polite" style={styles.texts}>
        {title ? <CRTitle size="sm">{title}</CRTitle> : null}
        <CRText>{text}</CRText>
      </View>
      <CRButton
        kind="soft"
        size="md"
        title={t('common.retry')}
        loading={isRetrying}
        disabled={disabled}
        onPress={onRetry}
      />
    </CRCard>
  );
}

const styles = StyleSheet.create({ card: { gap: 14 }, texts: { gap: 6 } });
