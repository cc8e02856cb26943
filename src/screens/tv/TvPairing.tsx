/*
 * Signs the TV in with a typed invite code. The page draws the keypad and the messages, while
 * useClaim holds the digits, sends them with the device's identity and enters the session that
 * comes back. Entering a session is the last step, and nothing here navigates afterwards.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { apiService } from '@/api/apiService';
import type { ApiFailure } from '@/api/result';
import { getDeviceId, getDeviceName, getDeviceType } from '@/core/identity';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { useSessionEntry } from '@/session/useSessionEntry';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { signInStyles } from './signInStyles';
import { TvButton } from './TvButton';
import { CODE_LENGTH, TvKeypad } from './TvKeypad';
import { TvText } from './TvText';
import { useBackKey } from './useBackKey';

interface TvPairingProps {
  /** Goes back to the QR code; without it there is no way back from here. */
  onShowQr?: () => void;
}

/** Signs the TV in with an invite code that the owner made on the phone. */
export function TvPairing({ onShowQr }: TvPairingProps) {
  const { t } = useTranslation();
  const { digits, edit, busy, errorKey, claim } = useClaim();
  // During a claim the back key must not leave the page, so onShowQr is not called but the handler
  // still returns true. It returns false only when idle with no QR page to go back to.
  useBackKey(() => {
    if (!busy) onShowQr?.();
    return busy || onShowQr !== undefined;
  });
  return (
    <View style={signInStyles.sides}>
      <View style={signInStyles.words}>
        <TvText kind="title">{t('tv.pairTitle')}</TvText>
        <TvText tone="secondary">{t('tv.pairInstructions')}</TvText>
        <TvText kind="label" tone="secondary">
          {t('invite.info')}
        </TvText>
        {onShowQr ? (
          <TvButton
            title={t('tv.useQr')}
            unavailable={busy}
            onPress={onShowQr}
            style={signInStyles.otherWay}
          />
        ) : null}
        <TvText tone="error" live>
          {errorKey ? t(errorKey) : ''}
        </TvText>
      </View>
      <View style={styles.entry}>
        <TvKeypad digits={digits} onChange={edit} unavailable={busy} />
        <TvButton
          primary
          title={t(busy ? 'common.wait' : 'invite.linkDevice')}
          unavailable={busy || digits.length < CODE_LENGTH}
          onPress={claim}
        />
      </View>
    </View>
  );
}

/**
 * Keeps the digits and the error together, since each edit has to clear the message about the code
 * before it.
 */
function useClaim() {
  const enterSession = useSessionEntry();
  const { busy, run } = useOneAtATime();
  const [digits, setDigits] = useState('');
  const [errorKey, setErrorKey] = useState<TextKey | null>(null);

  const claim = async () => {
    // The two identity values don't depend on each other, so they are read side by side; both are
    // needed before the request can go out.
    const [deviceId, deviceName] = await Promise.all([getDeviceId(), getDeviceName()]);
    const answer = await apiService.claimDeviceInvite(digits, deviceId, deviceName, getDeviceType());
    if (!answer.success) return setErrorKey(refusalKey(answer));
    // The invite may be accepted and the session still fail to start, so this second outcome has
    // its own check.
    if ((await enterSession(answer.data)) === 'failed') setErrorKey('common.checkConnection');
  };

  return {
    digits,
    // The digits stay after a refusal, so the user can correct a single one and need not type the
    // whole code again.
    edit(next: string) {
      setDigits(next);
      setErrorKey(null);
    },
    busy,
    errorKey,
    // Runs through useOneAtATime, whose busy flag locks the keypad and the buttons meanwhile.
    claim: () =>
      void run(async () => {
        setErrorKey(null);
        // Catches whatever claim throws, from reading the identity to entering the session, and
        // shows it as a connection problem.
        await claim().catch(() => setErrorKey('common.checkConnection'));
      }),
  };
}

/**
 * The device limit is checked first, whatever the status. Otherwise a 404 blames the code, while a
 * 503 or a missing status, where no verdict on the code was given, points to the connection.
 */
function refusalKey({ errorCode, httpStatus }: ApiFailure): TextKey {
  if (errorCode === 'device_limit_exceeded') return 'tv.slotsFull';
  return httpStatus && httpStatus < 500 ? 'tv.pairFailed' : 'common.checkConnection';
}

const styles = StyleSheet.create({ entry: { width: 380, gap: 10 } });
