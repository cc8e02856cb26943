/*
 * Gathers the warnings about a lost session, a guest account that is still awaited and a tunnel
 * that is gone, and offers a button while a tunnel is up. The conditions are independent, so
 * several parts can show together.
 */
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { useAuth } from '@/session/useAuth';
import { useSessionEnd } from '@/session/useSessionEnd';
import { CRButton } from '@/ui/CRButton';
import { InlineBanner } from '@/ui/InlineBanner';

/**
 * Keyed by the reason in guestAwaits. The literal types let t check each text key.
 */
const WHY_NO_GUEST = {
  network: 'auth.guestAwaitsNetwork',
  service: 'auth.guestAwaitsService',
  device: 'auth.anonymousStartError',
} as const;

/** Why nobody is signed in, when the user didn't ask for it, and the way to stop a tunnel that still runs. */
export function SessionEnd() {
  const { t } = useTranslation();
  const { guestAwaits } = useAuth();
  const { isSessionEnded, isTunnelUp, isTunnelGone, isStopping, stop } = useSessionEnd();
  // With nothing to tell, even the box must go, or its bottom margin would leave a gap of 24.
  if (!isSessionEnded && !guestAwaits && !isTunnelUp && !isTunnelGone) return null;
  return (
    <View style={styles.box}>
      {isSessionEnded ? <InlineBanner type="warning" message={t('auth.sessionEnded')} /> : null}
      {guestAwaits ? <InlineBanner type="warning" message={t(WHY_NO_GUEST[guestAwaits])} /> : null}
      {isTunnelGone ? <InlineBanner type="warning" message={t('home.unprotected')} /> : null}
      {isTunnelUp ? (
        <CRButton kind="soft" title={t('recovery.disconnect')} loading={isStopping} onPress={stop} />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ box: { gap: 12, marginBottom: 24 } });
