/*
 * Lets the user search, star and choose a VPN location or the automatic choice. The catalogue list
 * passes through findPlaces and buildSections to become the rows, while the access rules decide
 * which of them are locked. A press is first checked for a reason to refuse it; what passes goes
 * to the location choice, which also gets the callback that leaves the screen. Without VPN access
 * a card takes the place of the search box and no list is drawn. Refusals and failed loads share
 * one toast.
 */
import { useNavigation, useRoute, type RouteProp } from '@react-navigation/native';
import { useDeferredValue, useEffect, useEffectEvent, useState } from 'react';
import { SectionList, StyleSheet, View } from 'react-native';
import { apiService } from '@/api/apiService';
import type { RouteParams } from '@/navigation/routes';
import { useStorePaymentPolicy } from '@/queries/useStorePaymentPolicy';
import { getLocationTitle } from '@/servers/countries';
import { findListed } from '@/servers/pickLocation';
import { areOthersLocked, defaultPlaceOf, isAtPlace } from '@/catalogue/defaultPlace';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import type { Location } from '@/core/records';
import { storage } from '@/core/storage';
import { useStore } from '@/tools/store';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { useGrowthOffersQuery } from '@/queries/account';
import { useAuth } from '@/session/useAuth';
import { useUpsellState } from '@/session/upsell';
import { CRCard } from '@/ui/CRCard';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRListScreen } from '@/ui/CRListScreen';
import { CRRefreshControl } from '@/ui/CRRefreshControl';
import { CRText } from '@/ui/CRText';
import { CRTopBar } from '@/ui/CRTopBar';
import { triggerHaptic } from '@/ui/haptics';
import { Toast } from '@/ui/Toast';
import { vpnMachine } from '@/vpn/vpnMachine';
import { AutoLocationRow } from './AutoLocationRow';
import { createLocationList } from './locationList';
import { LocationRow } from './LocationRow';
import { buildSections, findPlaces, isUsable, type LocationSection } from './locationSections';
import { NoAccessCard } from './NoAccessCard';
import { SearchBox } from '@/ui/SearchBox';
import { createLocationChoice } from '@/vpn/locationChoice';
import { UnlockSheet } from './UnlockSheet';
import { useIsCellular, useLocationPreferences } from './useLocationPreferences';

export function LocationsScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const [toast, setToast] = useState<string | null>(null);
  const [search, setSearch] = useState('');
  const [locked, setLocked] = useState<{ title: string; isAutomatic: boolean } | null>(null);

  const rules = useAccessRules();
  const isCellular = useIsCellular();
  const { isAutomatic: wasAutomatic, favoriteIds, recentIds, toggleFavorite } = useLocationPreferences();
  // A stored automatic choice doesn't count while the plan locks it. The row of the current
  // location is then marked instead of the automatic one.
  const isAutomatic = wasAutomatic && !rules.isLocked(null);
  const list = useLocationList(() => setToast(t('locations.loadError')));
  const selectedId = useSelectedId(list.locations);
  // The box shows each typed letter at once, while filtering and regrouping the list may follow in
  // a later, less urgent render.
  const query = useDeferredValue(search);
  const places = findPlaces(list.locations, query, isCellular);
  const sections = buildSections(places, favoriteIds, recentIds, t);

  // Made in the state initializer, so all renders of this screen share one choice object.
  const [choice] = useState(() => createLocationChoice({ storage, vpn: vpnMachine }));
  // Used-up free traffic leads to the traffic add-on, any other lack of access to the annual plan.
  const openOffer = () =>
    navigation.navigate(
      'GrowthOffer',
      rules.isTrafficEnded
        ? { offerId: 'addon_3gb', context: 'traffic_limit' }
        : { offerId: 'annual', context: 'subscription_required' },
    );
  // Null stands for the automatic choice. The access check comes first, so a refused call gives no
  // haptic and changes no selection; it shows the reason and opens the offer.
  const choose = async (location: Location | null) => {
    if (!rules.hasVpnAccess) {
      setToast(t(rules.refusal));
      openOffer();
      return;
    }
    triggerHaptic('selection');
    const isKept = await choice.choose(location, {
      wasAutomatic: isAutomatic,
      // Handed over instead of called here, so the choice decides when the screen is left.
      leave: () => navigation.goBack(),
    });
    if (!isKept) setToast(t('common.tryLater'));
  };
  const pressAutomatic = () => {
    if (rules.isLocked(null)) setLocked({ title: t('locations.autoChoiceTitle'), isAutomatic: true });
    else void choose(null);
  };
  // The first reason that applies is the one the user reads. An LTE location pressed without
  // cellular on a plan that locks it speaks of cellular, and the unlock sheet stays closed.
  const pressLocation = (location: Location) => {
    // No engine here can connect to it, so trying would only end a running tunnel. No plan changes that.
    if (!isUsable(location)) setToast(t('vpnErrors.xrayOnlyVlessTransport'));
    else if (location.isLte && !isCellular) setToast(t('locations.lteOnlyCellular'));
    else if (rules.isLocked(location)) setLocked({ title: getLocationTitle(location), isAutomatic: false });
    else void choose(location);
  };

  // Rows know their place only within their own section, so first and last are counted per
  // section. The automatic section has its own row type and doesn't use the item.
  const renderRow = (item: Location, index: number, section: LocationSection) => {
    const last = index === section.data.length - 1;
    if (section.kind === 'auto') {
      return (
        <AutoLocationRow
          isSelected={isAutomatic}
          isLocked={rules.isLocked(null)}
          last={last}
          onPress={pressAutomatic}
        />
      );
    }
    // Selection goes by id, so a favorite that is also listed under its country is marked in both
    // places. While the choice is automatic no location is marked.
    return (
      <LocationRow
        item={item}
        isSelected={item.id === selectedId && !isAutomatic}
        isPinging={list.isPinging}
        isFavorite={favoriteIds.includes(item.id)}
        isLocked={rules.isLocked(item)}
        first={index === 0}
        last={last}
        onPress={pressLocation}
        onToggleFavorite={toggleFavorite}
      />
    );
  };

  return (
    <CRListScreen
      head={
        <>
          <CRTopBar title={t('locations.title')} onBack={() => navigation.goBack()} />
          {rules.hasVpnAccess ? (
            <SearchBox placeholder={t('locations.searchPlaceholder')} text={search} onChange={setSearch} />
          ) : (
            <NoAccessCard
              isTrafficEnded={rules.isTrafficEnded}
              isGuestMode={rules.isGuestMode}
              onChoosePlan={openOffer}
            />
          )}
        </>
      }
      overlay={
        <>
          <UnlockSheet
            locked={locked}
            annualPriceRub={rules.annualPriceRub}
            onClose={() => setLocked(null)}
          />
          {toast ? <Toast type="error" message={toast} onHide={() => setToast(null)} /> : null}
        </>
      }
    >
      {(listProps) =>
        rules.hasVpnAccess ? (
          <SectionList
            {...listProps}
            sections={sections}
            keyExtractor={({ id }) => id}
            renderItem={({ item, index, section }) => renderRow(item, index, section)}
            renderSectionHeader={({ section }) => (
              <View style={styles.sectionHead}>
                <CREyebrow>{section.title}</CREyebrow>
              </View>
            )}
            ListEmptyComponent={<Note>{t(list.isLoading ? 'locations.loading' : 'locations.empty')}</Note>}
            // Without locations the automatic entry alone would look like all there is.
            ListFooterComponent={
              list.locations.length === 0 && sections.length > 0 ? (
                <Note>{t(list.isLoading ? 'locations.loading' : 'home.serversUnavailable')}</Note>
              ) : null
            }
            stickySectionHeadersEnabled={false}
            initialNumToRender={14}
            refreshControl={<CRRefreshControl refreshing={list.isRefreshing} onRefresh={list.refresh} />}
          />
        ) : null
      }
    </CRListScreen>
  );
}

function Note({ children }: { children: string }) {
  return (
    <CRCard style={styles.note}>
      <CRText style={styles.noteText}>{children}</CRText>
    </CRCard>
  );
}

/** The place that the caller takes as current, also once a new list has another id for it. */
function useSelectedId(locations: readonly Location[]): string | undefined {
  // The parameter is optional; without it nothing is marked until a location is known.
  const givenId = useRoute<RouteProp<RouteParams, 'Locations'>>().params?.selectedLocationId;
  // Keeps the whole record, not just the id, because findListed needs something to recognize the
  // place by once its id has changed.
  const [last, setLast] = useState<Location | null>(null);
  // With se-1 given, the first list that holds it fills last. If a later list calls it se-1-new,
  // findListed finds it through the record. A list without the place gives undefined but leaves
  // last alone, so a later list can bring the mark back.
  const listed = last ? findListed(last, locations) : locations.find(({ id }) => id === givenId);
  // Setting state during render makes React render again at once, before the children. Comparing
  // the ids ends this after one extra round; without it the render would loop.
  if (listed && listed.id !== last?.id) setLast(listed);
  return listed?.id;
}

function useLocationList(onLoadFailed: () => void) {
  // The store lives as long as the screen. A new one per render would lose the list and start
  // loading again.
  const [list] = useState(() =>
    createLocationList({
      catalogue: subscriptionCache,
      // The arrow keeps apiService as the receiver of the call.
      pingLocations: (locations) => apiService.pingLocations(locations),
    }),
  );
  // onLoadFailed is a new function on each render. As an effect dependency it would load and
  // subscribe anew every time; the effect event reads the latest one without being a dependency.
  const report = useEffectEvent((isLoaded: boolean) => {
    if (!isLoaded) onLoadFailed();
  });
  // load pauses at its first await, so follow subscribes before load shows a list. The function
  // that follow returns ends the subscription on unmount. A failed load resolves to false instead
  // of rejecting, so no catch is needed.
  useEffect(() => {
    void list.load().then((isLoaded) => report(isLoaded));
    return list.follow();
  }, [list]);
  const refresh = async () => {
    if (!(await list.refresh())) onLoadFailed();
  };
  return { ...useStore(list), refresh };
}

/** What the account lets its user choose, and why not the rest. */
function useAccessRules() {
  const { subscription } = useAuth();
  const { access, hasVpnAccess, isGuestMode } = useUpsellState();
  const { canUseYooKassa } = useStorePaymentPolicy();
  // When this is false, nothing is locked. When it is true with Sweden as the open place, Sweden
  // can be chosen, while the Netherlands and the automatic choice (null) are locked.
  const othersLocked = areOthersLocked(access);
  // An exhausted counter matters only while the other places are locked. Comparing with true also
  // covers a missing subscription.
  const isTrafficEnded = othersLocked && subscription?.trafficExhausted === true;
  const openPlace = defaultPlaceOf(subscription);
  const offers = useGrowthOffersQuery(othersLocked && canUseYooKassa).data?.offers;
  // Stays undefined where YooKassa may not be used, even if offers are at hand, and until they
  // arrive. The unlock sheet then leaves out its price.
  const annual = canUseYooKassa ? offers?.find(({ id }) => id === 'annual') : undefined;
  // Used-up traffic outranks guest mode, the same order in which NoAccessCard picks its title.
  const refusal: TextKey = isTrafficEnded
    ? 'locations.trafficEndedTitle'
    : isGuestMode
      ? 'locations.trialEnded'
      : 'locations.noSubscription';
  return {
    hasVpnAccess,
    isGuestMode,
    isTrafficEnded,
    annualPriceRub: annual?.amountRub,
    refusal,
    /** The automatic choice is given as null. */
    isLocked: (location: Location | null) =>
      othersLocked && (location === null || !isAtPlace(location, openPlace)),
  };
}

const styles = StyleSheet.create({
  sectionHead: { paddingTop: 14, paddingBottom: 8 },
  note: { marginTop: 14 },
  noteText: { textAlign: 'center' },
});
