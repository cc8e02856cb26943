/*
 * Tells the user that the connection is up, with the tunnel's address or location if the route
 * carries them, and closes itself once the session is known to be disconnected. Continue asks
 * useIntroOffer for an offer: if there is one, the offer's screen replaces this one, otherwise the
 * user goes back. Since that search takes time, focus is checked again after the waits, so that a
 * late result doesn't move a user who has already left.
 */
import { StackActions, useNavigation, useRoute, type RouteProp } from '@react-navigation/native';
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { markOfferShown, shouldShowOfferOnce } from '@/commerce/offersSeen';
import { openExternal } from '@/core/openExternal';
import { useTranslation } from '@/i18n/useTranslation';
import type { RouteParams } from '@/navigation/routes';
import { Pressable } from '@/platform/pressable';
import { useGrowthOffersQuery } from '@/queries/account';
import { useAuth } from '@/session/useAuth';
import { withTimeout } from '@/tools/withTimeout';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { DEFAULT_UPDATE_URLS } from '@/updates/updateLinks';
import { useVpnSession } from '@/vpn/useVpn';

/** Confirms that the protection is on, and what that means. */
export function ConnectionSuccessScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  // The screen can be opened without params; the empty object then leaves both values undefined.
  const { tunnelIp, locationLabel } = useRoute<RouteProp<RouteParams, 'ConnectionSuccess'>>().params ?? {};
  const { good } = useRedesignTokens();
  const { isKnown, isConnected } = useVpnSession();
  // The busy flag shows the Continue button as loading while goOn runs.
  const { busy, run } = useOneAtATime();
  const findOffer = useIntroOffer();

  // Also called after goOn has waited. Without the focus check, a user who had already gone back
  // could be sent back a second time, from a screen that has nothing to do with this one.
  const leave = () => {
    if (navigation.isFocused() && navigation.canGoBack()) navigation.goBack();
  };
  // Waits for isKnown, because isConnected being false says nothing before the state has been
  // read. Runs again on each change, so a tunnel that drops while the screen is open closes it as
  // well.
  useEffect(() => {
    // Without the tunnel, nothing that this screen says is true.
    if (isKnown && !isConnected && navigation.canGoBack()) navigation.goBack();
  }, [isKnown, isConnected, navigation]);

  const goOn = async () => {
    // A failed search, including a failure to read or write the note about the offer, counts as no
    // offer, so Continue still leads back.
    const offer = await findOffer().catch(() => null);
    if (!offer || !navigation.isFocused()) return leave();
    // Replaces this screen instead of stacking on it, so that going back from the offer doesn't
    // return to the confirmation.
    navigation.dispatch(StackActions.replace('GrowthOffer', offer));
  };

  const tunnel = [tunnelIp, locationLabel].filter(Boolean).join(' · ');
  return (
    <CRScreen
      contentStyle={styles.page}
      dock={<CRButton title={t('common.continue')} loading={busy} onPress={() => void run(goOn)} />}
    >
      <CRTopBar onBack={leave} />
      <View style={styles.middle}>
        <View style={styles.head}>
          <View style={[styles.badge, { backgroundColor: good }]}>
            <SvgIcon name="shield" size={40} color="#FFFFFF" />
          </View>
          <CRTitle heading style={styles.centred}>
            {t('connectionSuccess.title')}
          </CRTitle>
        </View>
        <CRCard style={styles.facts}>
          <Fact
            title={t('connectionSuccess.ipHidden')}
            detail={tunnel || t('connectionSuccess.tunnelFallback')}
          />
          <Fact title={t('connectionSuccess.dnsNoLeak')} detail={t('connectionSuccess.dnsTunnel')} />
          <Fact
            title={t('connectionSuccess.providerBlind')}
            detail={t('connectionSuccess.encryptedStream')}
          />
        </CRCard>
        {DEFAULT_UPDATE_URLS.android ? <RatingCard address={DEFAULT_UPDATE_URLS.android} /> : null}
      </View>
    </CRScreen>
  );
}

const OFFER_ID = 'intro_year';
/**
 * Limits how long Continue can be held up by the request for fresh offers.
 */
const OFFERS_LIMIT_MS = 5000;

/** The result looks for the offer that follows a first connection, and notes that it was shown. */
function useIntroOffer() {
  const { user } = useAuth();
  const navigation = useNavigation();
  const { data, refetch } = useGrowthOffersQuery();
  return async (): Promise<RouteParams['GrowthOffer'] | null> => {
    // Without a network the request waits for one: then the offers that are stored have to do.
    const fresh = await withTimeout(refetch(), OFFERS_LIMIT_MS, () => null).catch(() => null);
    // Fresh offers win over those the query already held at the last render; with neither, the
    // list is empty. A fresh answer that holds an empty list is still an answer and isn't
    // overruled by the stored one.
    const { offers = [] } = fresh?.data ?? data ?? {};
    // The note is read only if the offer is in the list: with just "addon_3gb" on offer, the
    // result is null without a look at it.
    if (!offers.some(({ id }) => id === OFFER_ID) || !(await shouldShowOfferOnce(user?.id, OFFER_ID))) {
      return null;
    }
    // An offer counts as shown only if the user is still here to see it.
    if (!navigation.isFocused()) return null;
    // Written before the offer is returned, so navigation starts only after the note is stored.
    await markOfferShown(user?.id, OFFER_ID);
    return { offerId: OFFER_ID, context: 'first_connect_intro', source: 'connection_success' };
  };
}

/**
 * Grouped as one accessible element, so that a screen reader takes title and detail together.
 */
function Fact({ title, detail }: { title: string; detail: string }) {
  const { good } = useRedesignTokens();
  return (
    <View accessible style={styles.fact}>
      <View style={[styles.dot, { backgroundColor: good }]}>
        <SvgIcon name="check" size={14} color="#FFFFFF" />
      </View>
      <View style={styles.texts}>
        <CRText tone="primary" strong style={styles.factTitle}>
          {title}
        </CRText>
        <CRText>{detail}</CRText>
      </View>
    </View>
  );
}

/**
 * The five stars form a single button that opens the store's address; they don't record a rating.
 * A failure to open it is swallowed, and the user stays here.
 */
function RatingCard({ address }: { address: string }) {
  const { t } = useTranslation();
  const { warn } = useRedesignTokens();
  return (
    <CRCard style={styles.rating}>
      <CRTitle size="sm" style={styles.centred}>
        {t('connectionSuccess.ratingTitle')}
      </CRTitle>
      <CRText style={styles.centred}>{t('connectionSuccess.ratingSub')}</CRText>
      <Pressable
        role="button"
        aria-label={t('connectionSuccess.ratingTitle')}
        onPress={() => void openExternal(address).catch(() => undefined)}
        style={styles.stars}
      >
        {[1, 2, 3, 4, 5].map((star) => (
          <SvgIcon key={star} name="star" size={28} color={warn} />
        ))}
      </Pressable>
    </CRCard>
  );
}

/**
 * The page and its middle part grow to the free height, which centres short content; flexGrow
 * still lets longer content extend beyond it.
 */
const styles = StyleSheet.create({
  page: { flexGrow: 1 },
  middle: { flexGrow: 1, justifyContent: 'center', gap: 20 },
  head: { alignItems: 'center', gap: 16 },
  badge: { width: 84, height: 84, borderRadius: 42, alignItems: 'center', justifyContent: 'center' },
  centred: { textAlign: 'center' },
  facts: { gap: 18 },
  fact: { flexDirection: 'row', gap: 12 },
  dot: { width: 22, height: 22, borderRadius: 11, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, gap: 2 },
  factTitle: { fontSize: 15 },
  rating: { gap: 6 },
  stars: { minHeight: 48, flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
});
