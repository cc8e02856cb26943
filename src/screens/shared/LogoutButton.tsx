/*
 * Draws the log-out row and passes a press on to its owner; nothing here ends the session.
 */
import { StyleSheet } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';

/** Stands at the end of a tab. A press opens `LogoutConfirmation`. */
export function LogoutButton({ onPress }: { onPress: () => void }) {
  const { t } = useTranslation();
  const { danger } = useRedesignTokens();
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <SvgIcon name="log-out" size={18} color={danger} />
      <CRText tone="danger" strong>
        {t('common.logout')}
      </CRText>
    </Pressable>
  );
}

/**
 * A minimum height rather than a fixed one lets the row grow with large system text.
 */
const styles = StyleSheet.create({
  button: { minHeight: 48, flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
  pressed: { opacity: 0.6 },
});
