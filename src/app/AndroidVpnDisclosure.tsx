/*
 * Asks for consent to the VPN's use of data and hands the answer to the gate that is waiting for
 * it. The gate's store opens the sheet; a tap only sets an answer in local state, which closes the
 * sheet, and the closed callback then delivers that answer. Acceptance counts only after the
 * native module has confirmed it.
 */
import { useRef, useState, useSyncExternalStore } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { isVpnConsentRequested, resolveAndroidVpnConsent, subscribeToVpnConsent } from '@/vpn/gates';
import { VPNNativeModule } from '@/vpn/nativeBridge';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { LiveRegion } from '@/ui/LiveRegion';

/** Tells, before the first tunnel, what data the VPN uses; the waiting connect goes on with the answer. */
export function AndroidVpnDisclosure() {
  const isRequested = useSyncExternalStore(subscribeToVpnConsent, isVpnConsentRequested);
  const [wasRequested, setWasRequested] = useState(false);
  // Setting state while rendering makes React render again at once; the second condition stops a
  // loop. The flag never goes back, so the sheet stays mounted while it closes and can still
  // deliver its answer.
  if (isRequested && !wasRequested) setWasRequested(true);
  // Most starts never ask for consent, and needn't draw a hidden sheet.
  return wasRequested ? <DisclosureSheet isRequested={isRequested} /> : null;
}

function DisclosureSheet({ isRequested }: { isRequested: boolean }) {
  const { t } = useTranslation();
  const [answer, setAnswer] = useState<boolean | null>(null);
  const [busy, setBusy] = useState(false);
  const [failed, setFailed] = useState(false);
  // A ref changes at once, whereas `busy` shows only after the next render, so a quick second tap
  // can't record twice.
  const accepting = useRef(false);

  const accept = async () => {
    if (accepting.current || answer !== null) return;
    accepting.current = true;
    setBusy(true);
    setFailed(false);
    if (await recordConsent()) setAnswer(true);
    else setFailed(true);
    accepting.current = false;
    setBusy(false);
  };
  // Also runs when the sheet is dismissed. It is ignored during recording, so a refusal can't
  // overtake a consent being stored.
  const decline = () => {
    if (!accepting.current && answer === null) setAnswer(false);
  };
  // The system's own dialog comes next, and must not open over this sheet.
  const deliver = () => {
    if (answer === null) return;
    // The sheet stays mounted for later requests; an answer left here would keep it hidden at the
    // next one.
    setAnswer(null);
    setFailed(false);
    resolveAndroidVpnConsent(answer);
  };

  const inert = busy || answer !== null;
  return (
    <AdaptiveModal
      variant="sheet"
      scrollable
      visible={isRequested && answer === null}
      onClose={decline}
      onClosed={deliver}
      accessibilityLabel={t('androidVpnDisclosure.title')}
      footer={
        <View style={styles.buttons}>
          <CRButton
            preferredFocus
            title={t('androidVpnDisclosure.accept')}
            disabled={inert}
            onPress={accept}
          />
          <CRButton
            kind="soft"
            title={t('androidVpnDisclosure.decline')}
            disabled={inert}
            onPress={decline}
          />
        </View>
      }
    >
      <View style={styles.text}>
        <CRTitle size="sm" heading>
          {t('androidVpnDisclosure.title')}
        </CRTitle>
        <CRText>{t('androidVpnDisclosure.tunnel')}</CRText>
        <CRText>{t('androidVpnDisclosure.data')}</CRText>
        <CRText>{t('androidVpnDisclosure.dns')}</CRText>
        {failed ? (
          <LiveRegion role="alert">
            <CRText tone="danger">{t('privacyRelease.tryAgain')}</CRText>
          </LiveRegion>
        ) : null}
      </View>
    </AdaptiveModal>
  );
}

async function recordConsent(): Promise<boolean> {
  try {
    // A missing module or method gives undefined, which counts as not recorded.
    return (await VPNNativeModule?.acceptVpnDataConsent?.()) === true;
  } catch {
    return false;
  }
}

const styles = StyleSheet.create({
  text: { gap: 12 },
  buttons: { gap: 10, marginTop: 20 },
});
