/*
 * Shows a QR code for pairing beside the instructions and a button that leads to typing a code
 * instead. A pairing store, created once per mounting and started by an effect, supplies the
 * challenge, the error and the sign-in progress. The challenge yields both the link in the image
 * and the code to compare, so the two always belong together. An error brings a button that renews
 * the pairing.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { apiService } from '@/api/apiService';
import { getDeviceId, getDeviceName } from '@/core/identity';
import { useTranslation } from '@/i18n/useTranslation';
import { appState } from '@/platform/appState';
import { useSessionEntry } from '@/session/useSessionEntry';
import { useStore } from '@/tools/store';
import { tvPairingUrl, tvPairingVerificationCode } from './pairingLink';
import { QrImage } from './QrImage';
import { createQrPairing } from './qrPairing';
import { signInStyles } from './signInStyles';
import { TvButton } from './TvButton';
import { TvPanel } from './TvPanel';
import { TvText } from './TvText';

/** Signs the TV in once the owner has followed its QR code on the phone. */
export function TvQrPairing({ openCode }: { openCode: () => void }) {
  const { t } = useTranslation();
  const { challenge, errorKey, isSigningIn, renew } = useQrPairing();
  // Signing in comes first because the challenge may still be set then: with both, the caption
  // asks to wait, not to use the phone. It is drawn only while there is no error.
  const caption = isSigningIn ? 'common.wait' : challenge ? 'tv.waitingForPhone' : 'common.loading';
  return (
    <View style={signInStyles.sides}>
      <View style={signInStyles.words}>
        <TvText kind="title">{t('tv.qrTitle')}</TvText>
        <TvText tone="secondary">{t('tv.qrInstructions')}</TvText>
        <TvButton
          preferred
          title={t('tv.useCode')}
          unavailable={isSigningIn}
          onPress={openCode}
          style={signInStyles.otherWay}
        />
      </View>
      <TvPanel style={styles.card}>
        {challenge ? (
          <>
            <QrImage url={tvPairingUrl(challenge)!} />
            <TvText kind="heading">
              {t('tv.matchingCode', { code: tvPairingVerificationCode(challenge) })}
            </TvText>
          </>
        ) : (
          <TvText live style={styles.centred}>
            {t(errorKey ?? 'common.loading')}
          </TvText>
        )}
        {errorKey ? (
          <TvButton title={t('tv.newQr')} onPress={renew} />
        ) : (
          <TvText kind="label" tone="secondary" live style={styles.centred}>
            {t(caption)}
          </TvText>
        )}
      </TvPanel>
    </View>
  );
}

function useQrPairing() {
  const enter = useSessionEntry();
  // The initializer runs for the first render only, so later renders keep the same pairing and its
  // challenge; it also keeps the `enter` of that first render.
  const [pairing] = useState(() =>
    createQrPairing({
      api: apiService,
      identity: { getDeviceId, getDeviceName },
      // Passed as a function, so the state is read when the pairing asks, not when it is created.
      isInForeground: () => appState.current() === 'active',
      enter,
    }),
  );
  // Whatever start() returns becomes the effect's cleanup when the screen goes away.
  useEffect(() => pairing.start(), [pairing]);
  return { ...useStore(pairing), renew: pairing.renew };
}

const styles = StyleSheet.create({
  card: { width: 380, minHeight: 330, alignItems: 'center', justifyContent: 'center' },
  centred: { textAlign: 'center' },
});
