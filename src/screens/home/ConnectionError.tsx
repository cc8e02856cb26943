/*
 * Shows the error message of the VPN session, when there is one, above up to two buttons: one to
 * try again and one that leads to the connection diagnostics. The session decides whether a retry
 * is possible, except after a refused permission, which takes a different path.
 */
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import type { VpnViewState } from '@/vpn/useVpn';

interface ConnectionErrorProps {
  session: VpnViewState;
  /** Connects as a press of the toggle does, which asks again for a permission that was refused. */
  onConnect: () => void;
}

/** Why the last connect or disconnect failed, and the ways out. */
export function ConnectionError({ session, onConnect }: ConnectionErrorProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { error, hasError, canRetry, retry } = session;
  // A refused permission goes through onConnect instead of retry. With this code and canRetry
  // false, the retry button still appears, and its press calls onConnect. With hasError false, the
  // code alone changes nothing, though a message would still be shown.
  const startsOver = hasError && error?.code === 'VPN_PERMISSION_DENIED';
  return (
    <View style={styles.row}>
      {error?.message ? (
        <CRText tone="danger" style={styles.message}>
          {error.message}
        </CRText>
      ) : null}
      <View style={styles.buttons}>
        {canRetry || startsOver ? (
          <CRButton
            kind="ghost"
            size="md"
            title={t('common.retry')}
            onPress={startsOver ? onConnect : () => void retry()}
            style={styles.button}
          />
        ) : null}
        <CRButton
          kind="ghost"
          size="md"
          title={t('settings.fixConnection')}
          onPress={() => navigation.navigate('ConnectionDiagnostics')}
          style={styles.button}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { alignSelf: 'stretch', gap: 12 },
  message: { textAlign: 'center' },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: 10 },
  button: { minWidth: 140 },
});
