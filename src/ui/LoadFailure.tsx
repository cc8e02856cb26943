/*
 * Shows a failed load as a card with an optional title, a text and a retry button. It keeps no
 * state: the owner starts the load in `onRetry` and passes its progress back through `isRetrying`.
 */
import { StyleSheet } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { CRButton } from './CRButton';
import { CRCard } from './CRCard';
import { CRText } from './CRText';
import { CRTitle } from './CRTitle';
import { LiveRegion } from './LiveRegion';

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
  // Only the texts stand in the live region; the button is outside it, so its change to loading
  // isn't a change of the announced part. An empty title leaves no gap.
  return (
    <CRCard style={styles.card}>
      <LiveRegion role="alert" style={styles.texts}>
        {title ? <CRTitle size="sm">{title}</CRTitle> : null}
        <CRText>{text}</CRText>
      </LiveRegion>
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
