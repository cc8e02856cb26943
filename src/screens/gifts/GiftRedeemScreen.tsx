/*
 * Takes a gift code from a link or from typing, previews it and redeems it for the current
 * account. The object made by createRedemption holds the whole course, and the screen draws its
 * state: first the field with a check button, then a preview card in that button's place, and
 * finally the result once days have been added. The route's token goes in through open; the field
 * and the buttons call its other methods.
 */
import { useNavigation, useRoute, type RouteProp } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { GiftPreview } from '@/api/endpoints/commerce';
import { useTranslation } from '@/i18n/useTranslation';
import { navigateMainTab } from '@/navigation/navigate';
import type { RouteParams } from '@/navigation/routes';
import { useCloseForNextAccount } from '@/screens/shared/startOver';
import { useAuth } from '@/session/useAuth';
import { useStore } from '@/tools/store';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRChip } from '@/ui/CRChip';
import { CRScreen, useScrollPage } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { IconDisc } from '@/ui/IconDisc';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { parseGiftCodeInput } from './giftCode';
import { GiftCodeField } from './GiftCodeField';
import { GiftHead } from './GiftHead';
import { Present } from './Present';
import { createRedemption } from './redemption';

/** Where whoever got a gift makes it their own. */
export function GiftRedeemScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { params } = useRoute<RouteProp<RouteParams, 'GiftRedeem'>>();
  const auth = useAuth();
  // Made once per mount, so that a half-typed code outlives renders. The functions handed over are
  // those of the first render.
  const [redemption] = useState(() =>
    createRedemption({
      openAccountAccess: (intent) => navigation.navigate('AccountAccess', { intent }),
      refreshAccount: auth.refreshSessionAfterPurchase,
    }),
  );
  const { text, preview, daysAdded, messageKey, isPreviewing, isRedeeming } = useStore(redemption.state);
  // Whoever follows the same link once more gets new parameters, and expects it to be read again.
  useEffect(() => void redemption.open(params?.token), [redemption, params]);

  // daysAdded is compared with null, so a result of 0 would still count as redeemed. Until then
  // preview decides: null keeps the check button, which needs a complete code, and a preview puts
  // the card there. activate gets the auth of the current render, so a guest who has since saved
  // the account is no longer taken for one.
  return (
    <CRScreen keyboardAware bottomInset={16}>
      <CRTopBar title={t('gifts.activateTitle')} onBack={() => navigation.goBack()} />
      {daysAdded !== null ? (
        <Redeemed days={daysAdded} />
      ) : (
        <>
          <GiftHead
            picture={<IconDisc name="gift" style={styles.disc} />}
            title={t('gifts.enterCodeTitle')}
            body={t('gifts.enterCodeBody')}
          />
          <GiftCodeField
            value={text}
            message={messageKey && t(messageKey)}
            isValid={preview !== null}
            onChange={redemption.enter}
            onClear={redemption.clear}
            onSubmit={redemption.check}
          />
          {preview ? (
            <PreviewCard
              preview={preview}
              isGuest={auth.isGuestMode || auth.userRole === 'guest'}
              isRedeeming={isRedeeming}
              onRedeem={() => void redemption.activate(auth)}
            />
          ) : (
            <CRButton
              title={t('gifts.checkGift')}
              loading={isPreviewing}
              disabled={!parseGiftCodeInput(text).complete}
              onPress={redemption.check}
            />
          )}
        </>
      )}
    </CRScreen>
  );
}

/**
 * useCloseForNextAccount is called here and not in the screen itself, so it takes effect only
 * after a redemption. A change of account while a code is still being entered, as when a guest
 * saves the account, does not close the screen through it.
 */
function Redeemed({ days }: { days: number }) {
  const { t } = useTranslation();
  useCloseForNextAccount();
  return (
    <>
      <GiftHead
        picture={<IconDisc name="check" good style={styles.disc} />}
        title={t('gifts.activatedTitle')}
        body={t('gifts.activatedBody', { days })}
      />
      <CRButton icon="shield" title={t('gifts.goToProtection')} onPress={() => navigateMainTab('Home')} />
    </>
  );
}

interface PreviewCardProps {
  preview: GiftPreview;
  /**
   * True if either the guest mode or the role says so.
   */
  isGuest: boolean;
  isRedeeming: boolean;
  onRedeem: () => void;
}

/**
 * Guest or not, the button calls the same onRedeem; only the label and the notice differ. What a
 * press leads to is settled by the redemption, not here.
 */
function PreviewCard({ preview, isGuest, isRedeeming, onRedeem }: PreviewCardProps) {
  const { t } = useTranslation();
  const { accentInk } = useRedesignTokens();
  const scrollPage = useScrollPage();
  // onLayout fires once the button has its place, and again if that changes, as when the notice
  // for guests comes or goes. By then the card has its height, so scrolling to the bottom reaches
  // the button.
  return (
    <CRCard accent style={styles.card}>
      <View style={styles.found}>
        <Present size={64} />
        <CRChip tone="good">{t('gifts.codeValid')}</CRChip>
      </View>
      <View style={styles.worth}>
        <CRTitle size="sm">{preview.title}</CRTitle>
        <CRText>{t('gifts.previewBody', { days: preview.days })}</CRText>
      </View>
      {isGuest ? (
        <View style={styles.notice}>
          <SvgIcon name="shield" size={20} color={accentInk} />
          <CRText tone="primary" style={styles.noticeText}>
            {t('gifts.saveAccountBeforeRedeem')}
          </CRText>
        </View>
      ) : null}
      {/* A small phone would show the gift without its button. */}
      <View onLayout={() => scrollPage('bottom')}>
        <CRButton
          title={t(isGuest ? 'gifts.saveAndActivate' : 'gifts.activateGift')}
          loading={isRedeeming}
          onPress={onRedeem}
        />
      </View>
    </CRCard>
  );
}

/**
 * noticeText takes the width left beside the icon, so a long notice wraps instead of running out
 * of the row.
 */
const styles = StyleSheet.create({
  disc: { marginBottom: 0 },
  card: { gap: 14 },
  found: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  worth: { gap: 4 },
  notice: { flexDirection: 'row', gap: 10 },
  noticeText: { flex: 1 },
});
