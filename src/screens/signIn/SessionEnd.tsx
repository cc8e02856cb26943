import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { useAuth } from '@/session/useAuth';
import { CRButton } from '@/ui/CRButton';
import { InlineBanner } from '@/ui/InlineBanner';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { useVpnSession } from '@/vpn/useVpn';

/** Why nobody is signed in, when the user didn't ask for it, and the way to stop a tunnel that still runs. */
export function SessionEnd() {
  const { t } = useTranslation();
  const { isSessionEnded, isGuestAwaited } = useAuth();
  const { isConnected, isDisconnecting, disconnect } = useVpnSession();
  const { busy, run } = useOneAtATime();
  const isTunnelUp = isConnected || isDisconnecting;
  if (!isSessionEnded && !isGuestAwaited && !isTunnelUp) return null;
  return (
    <View style={styles.box}>
      {isSessionEnded ? <InlineBanner type="warning" message={t('auth.sessionEnded')} /> : null}
      {isGuestAwaited ? <InlineBanner type="warning" message={t('auth.guestAwaited')} /> : null}
      {isTunnelUp ? (
        <CRButton
          kind="soft"
          title={t('recovery.disconnect')}
          loading={busy || isDisconnecting}
          // A stop that failed leaves the button, for another press.
          onPress={() => void run(() => disconnect().catch(() => undefined))}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ box: { gap: 12, marginBottom: 24 } });
