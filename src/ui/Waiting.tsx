/*
 * Shows a large spinner with an optional text below it, inside a live region so that the waiting
 * is announced. With a text, that text is what is read out; without one the spinner carries a
 * translated label, so the region is never silent.
 */
import { ActivityIndicator, StyleSheet, type StyleProp, type ViewStyle } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { CRText } from './CRText';
import { LiveRegion } from './LiveRegion';
import { useRedesignTokens } from './redesign';

interface WaitingProps {
  text?: string;
  style?: StyleProp<ViewStyle>;
}

/** Stands in the place of what is being loaded. */
export function Waiting({ text, style }: WaitingProps) {
  const { accent } = useRedesignTokens();
  const { t } = useTranslation();
  return (
    <LiveRegion style={[styles.waiting, style]}>
      <ActivityIndicator
        size="large"
        color={accent}
        // On a phone this one control doesn't know `aria-label`.
        accessibilityLabel={text ? undefined : t('common.loading')}
      />
      {text ? <CRText style={styles.text}>{text}</CRText> : null}
    </LiveRegion>
  );
}

/**
 * The caller's `style` follows `waiting` and can replace its padding.
 */
const styles = StyleSheet.create({
  waiting: { alignItems: 'center', justifyContent: 'center', gap: 14, paddingVertical: 28 },
  text: { textAlign: 'center' },
});
