/*
 * Asks for confirmation before the TV is unlinked from the account. The focus starts on cancel, so
 * a repeated press of the remote's OK key does not log out by accident. Confirming calls the
 * session's logout, and its busy flag and error come back through the same props, which is why a
 * failure is shown here under the buttons.
 */
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { TvButton } from './TvButton';
import { TvPanel } from './TvPanel';
import { TvText } from './TvText';
import type { TvSessionControls } from './useTvSession';

interface TvLogoutProps {
  session: TvSessionControls;
  /**
   * Leaves the question without touching the session.
   */
  onCancel: () => void;
}

/** Asks first: coming back needs the owner's phone. */
export function TvLogout({ session: { busy, errorKey, logout }, onCancel }: TvLogoutProps) {
  const { t } = useTranslation();
  return (
    <TvPanel style={styles.panel}>
      <TvText kind="title">{t('tv.unlinkTitle')}</TvText>
      <TvText tone="secondary">{t('tv.unlinkDescription')}</TvText>
      <View style={styles.answers}>
        <TvButton preferred title={t('common.cancel')} onPress={onCancel} style={styles.answer} />
        <TvButton
          primary
          title={t(busy ? 'common.wait' : 'common.logout')}
          unavailable={busy}
          onPress={logout}
          style={styles.answer}
        />
      </View>
      {errorKey ? (
        <TvText tone="error" live>
          {t(errorKey)}
        </TvText>
      ) : null}
    </TvPanel>
  );
}

const styles = StyleSheet.create({
  panel: { alignSelf: 'center', width: 620, padding: 32 },
  answers: { flexDirection: 'row', gap: 14, marginTop: 10 },
  answer: { flex: 1 },
});
