import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { useSessionEnd } from '@/session/useSessionEnd';
import { TvButton } from './TvButton';
import { TvPairing } from './TvPairing';
import { TvQrPairing } from './TvQrPairing';
import { TvText } from './TvText';

/** A TV without an account joins one by a QR code, or by an invite code that is typed with the remote control. */
export function TvSignIn() {
  const [isByCode, setByCode] = useState(false);
  return (
    <View style={styles.page}>
      <SessionEnd />
      {isByCode ? (
        <TvPairing onShowQr={() => setByCode(false)} />
      ) : (
        <TvQrPairing openCode={() => setByCode(true)} />
      )}
    </View>
  );
}

/** Why the TV asks again, and the way to stop a tunnel that still runs. */
function SessionEnd() {
  const { t } = useTranslation();
  const { isSessionEnded, isTunnelUp, isStopping, stop } = useSessionEnd();
  if (!isSessionEnded && !isTunnelUp) return null;
  const state = isStopping ? 'home.disconnecting' : 'home.protected';
  return (
    <View style={styles.end}>
      <TvText tone="secondary" live style={styles.reason}>
        {t(isSessionEnded ? 'auth.sessionEnded' : state)}
      </TvText>
      {isTunnelUp ? (
        <TvButton
          title={t(isStopping ? 'common.wait' : 'tv.disconnect')}
          unavailable={isStopping}
          onPress={stop}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { gap: 20 },
  end: { flexDirection: 'row', alignItems: 'center', gap: 24 },
  reason: { flex: 1 },
});
