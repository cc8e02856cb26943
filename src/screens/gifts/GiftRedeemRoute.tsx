/*
 * Chooses by build between the redeem screen and a plain notice with a way back.
 */
import { useNavigation } from '@react-navigation/native';
import { isAppStoreBuild } from '@/core/paymentPolicy';
import { useTranslation } from '@/i18n/useTranslation';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTopBar } from '@/ui/CRTopBar';
import { GiftRedeemScreen } from './GiftRedeemScreen';

/** Builds for the App Store may neither sell nor redeem gifts. */
export function GiftRedeemRoute() {
  // The choice is made outside GiftRedeemScreen, so on an App Store build its hooks do not run and
  // no redemption is created.
  return isAppStoreBuild ? <UnavailableNotice /> : <GiftRedeemScreen />;
}

function UnavailableNotice() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  return (
    <CRScreen>
      <CRTopBar title={t('gifts.haveCode')} onBack={() => navigation.goBack()} />
      <CRText>{t('storekit.giftCodeUnavailable')}</CRText>
    </CRScreen>
  );
}
