/*
 * Shows a sheet on the phone for as long as a pairing link is requested. The session decides
 * whether the challenge is handed to the approval store; the store asks the service and gives back
 * the TV's name, an error or the progress, from which text and buttons follow. Closing clears the
 * requested link, which hides the sheet and, through the effect's cleanup, drops what is still on
 * its way.
 */
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { apiService } from '@/api/apiService';
import { storage } from '@/core/storage';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { useAccountId } from '@/session/useAccountId';
import { useAuth } from '@/session/useAuth';
import { useSessionEpoch } from '@/session/useForSession';
import { useStore } from '@/tools/store';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { Fonts, radius } from '@/ui/tokens';
import { createPairingApproval } from './pairingApproval';
import { tvPairingVerificationCode } from './pairingLink';
import { requestedPairing } from './requestedPairing';

/** Outlives the sheet: an approval whose answer was lost is remembered until the link is opened again. */
const approval = createPairingApproval({ api: apiService, storage });

/** Asks the owner whether the TV whose link was opened on this phone may join the subscription. */
export function TvPairingApproval() {
  const { t } = useTranslation();
  const { isAuthenticated, authHydrating, userRole } = useAuth();
  const accountId = useAccountId();
  const challenge = useStore(requestedPairing);
  const { deviceName, errorKey, isApproved, isApproving } = useStore(approval);
  const isOwner = isAuthenticated && userRole === 'owner';
  // Stays null until the session is known and belongs to an owner, so nobody else causes a
  // request.
  const asked = isOwner && !authHydrating ? challenge : null;
  const epoch = useSessionEpoch();
  // The function that begin() returns is the cleanup: it aborts the old preview and empties the
  // store before the next one starts. The account and the epoch aren't read here, but must be
  // dependencies: after a change of session approve() would return without doing anything.
  useEffect(() => approval.begin(asked), [asked, accountId, epoch]);

  const code = tvPairingVerificationCode(challenge ?? '');
  // A name is there only after a successful preview and is cleared by errors that end the pairing,
  // so this also decides whether a retry is offered.
  const canApprove = isOwner && deviceName !== null && !isApproved;
  // The button that calls this is disabled during an approval; closing then would abort a request
  // that the service may already have taken.
  const close = () => requestedPairing.set(null);

  // The order counts: a failed approval may keep the device name, so the error has to be looked at
  // before the question is.
  const text = (): string => {
    if (isApproved) return t('tv.approved');
    if (errorKey) return t(errorKey);
    if (authHydrating) return t('common.loading');
    if (!isOwner) return t('tv.ownerRequired');
    return deviceName ? t('tv.confirmDescription', { device: deviceName, code }) : t('common.loading');
  };

  return (
    <AdaptiveModal
      visible={challenge !== null}
      onClose={close}
      dismissible={!isApproving}
      accessibilityLabel={t('tv.confirmTitle')}
      scrollable
    >
      <View style={styles.content}>
        <CRTitle size="sm" heading>
          {t('tv.confirmTitle')}
        </CRTitle>
        {canApprove ? <VerificationCode code={code} /> : null}
        <LiveRegion>
          <CRText style={styles.text}>{text()}</CRText>
        </LiveRegion>
        {canApprove ? (
          <CRButton
            title={t('tv.confirmPairing')}
            loading={isApproving}
            onPress={() => void approval.approve()}
          />
        ) : null}
        <CRButton
          kind="ghost"
          title={t(isApproved ? 'common.done' : 'common.close')}
          disabled={isApproving}
          onPress={close}
        />
      </View>
    </AdaptiveModal>
  );
}

/** As large as on the TV, to be compared at a glance; the text says it too. */
function VerificationCode({ code }: { code: string }) {
  const { sunken, ink } = useRedesignTokens();
  return (
    <View aria-hidden style={[styles.codeBox, { backgroundColor: sunken }]}>
      <Text style={[styles.code, { color: ink }]}>{code}</Text>
    </View>
  );
}

/**
 * The letter spacing also follows the last character; the negative margin of the same size takes
 * it back and keeps the code centred. Change both together.
 */
const styles = StyleSheet.create({
  content: { gap: 14 },
  text: { fontSize: 15, lineHeight: 22 },
  codeBox: { alignItems: 'center', paddingVertical: 14, borderRadius: radius.md },
  code: { fontSize: 34, lineHeight: 42, letterSpacing: 8, marginRight: -8, fontFamily: Fonts.mono },
});
