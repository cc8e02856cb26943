/*
 * Draws the home tab and turns presses on its toggle into connects and disconnects. Hooks gather
 * the account, the tunnel session, the network and the location, and describeConnection condenses
 * them into one view that feeds the status, the hint, the toggle and the announcements. A press
 * first settles an unknown tunnel state and then goes to the connect toggle, together with the
 * access and a way to find the target. The answer may become a toast or open the plans. Effects
 * beside this refresh the subscription, push a snapshot of the connection and clear errors that a
 * network change has outdated.
 */
import { useFocusEffect, useNavigation } from '@react-navigation/native';
import { useCallback, useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { HomeConnectionPanel } from './HomeConnectionPanel';
import { homePanes, useHomeConnectionLayout, useHomeSides } from './useHomeConnectionLayout';
import { fetchIsOnline, useNetworkStatus } from '@/core/reachability';
import { storage } from '@/core/storage';
import { useTranslation } from '@/i18n/useTranslation';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { StatusBar } from '@/platform/statusBar';
import { useSupportInbox } from '@/queries/support';
import { useAuth } from '@/session/useAuth';
import { useStore } from '@/tools/store';
import { useUpsellState } from '@/session/upsell';
import { analyticsService } from '@/telemetry/analyticsService';
import { triggerHaptic } from '@/ui/haptics';
import { CR_PAGE_TOP_OFFSET, useRedesignTokens } from '@/ui/redesign';
import { Toast } from '@/ui/Toast';
import { Fonts } from '@/ui/tokens';
import { lookAtTunnel } from '@/vpn/comeBack';
import { connectOrExplain } from '@/vpn/connectOrExplain';
import { confirmVpnAccess, requestAndroidVpnConsent, requestVpnPermissionBeforeConnect } from '@/vpn/gates';
import { isVPNModuleAvailable } from '@/vpn/nativeBridge';
import { PAGE_SURFACES, type SlotSurface } from '@/messaging/inAppMessages';
import { requestPushBeforeFirstVpnConnect } from '@/messaging/pushNotifications';
import { isAccountUnknown } from '@/session/placeholders';
import { useReconnectScheduled, useVpnSession } from '@/vpn/useVpn';
import { vpnMachine } from '@/vpn/vpnMachine';
import { CrashBoundary } from '@/screens/shared/CrashBoundary';
import { InAppSlot } from '@/screens/shared/inAppMessages/InAppSlot';
import { useStreak } from '@/screens/shared/streak/useStreak';
import { useTrafficBack } from '@/screens/shared/useTrafficBack';
import { ConnectionError } from './ConnectionError';
import { describeConnection } from './connectionView';
import { createConnectToggle, type ToggleServices } from './connectToggle';
import { HomeCards } from './HomeCards';
import { HomeHeader } from './HomeHeader';
import { HomeIncident } from './HomeIncident';
import { useStillPage } from './useStillPage';
import { useStatusAnnouncements, useUnderlyingNetwork } from './useConnection';
import { useFreeHeight } from './useFreeHeight';
import { useGrowthOffersRefresh } from './useGrowthOffersRefresh';
import { useHomeLocation } from './useHomeLocation';
import { useNewsRoom } from './useNewsRoom';
import { useReady } from './useReady';
import { useSteadyContent } from './useSteadyContent';
import { VpnSessionClock } from './VpnSessionClock';
import { pushSnapshot } from './widgetPush';

/**
 * Stands outside the component, so the toggle gets the same services however often the screen is
 * drawn.
 */
const toggleServices: ToggleServices = {
  hasTunnel: isVPNModuleAvailable,
  connect: connectOrExplain,
  // Wrapped in a function, because a method passed on bare would be called without vpnMachine as
  // its this.
  disconnect: () => vpnMachine.disconnect(),
  isOnline: fetchIsOnline,
  getSessionEpoch: storage.getSessionEpoch,
  requestDataConsent: requestAndroidVpnConsent,
  requestVpnPermission: requestVpnPermissionBeforeConnect,
  requestNotifications: requestPushBeforeFirstVpnConnect,
  feel: triggerHaptic,
  track: (name, payload, meta) => analyticsService.trackNow(name, payload, meta),
};

/** The tab where a user turns the protection on and off. It is redrawn when the connection changes, not each second. */
export function HomeScreen() {
  const { t, language } = useTranslation();
  const navigation = useNavigation();
  const tokens = useRedesignTokens();
  const insets = useSafeAreaInsets();
  // The screen's test counts the calls of this hook to prove that passing seconds cause no redraw.
  // State that changes each second therefore belongs in VpnSessionClock, not here.
  const layout = useHomeConnectionLayout();
  const sides = useHomeSides();
  const account = useAuth();
  const { refreshSubscription, subscription } = account;
  const { hasVpnAccess } = useUpsellState();
  const isUnknown = isAccountUnknown(account);
  // Covers free traffic whose reset time has passed while the subscription at hand still calls it
  // used up.
  const isTrafficBack = useTrafficBack(subscription);
  const session = useVpnSession();
  const { isKnown, isBusy, isConnected, isDisconnecting, hasError } = session;
  // Shared by the location hook, the answers to a press and failed presses. A later message
  // replaces the one before it.
  const [toast, setToast] = useState<string | null>(null);

  const isReady = useReady();
  const { streak } = useStreak(isConnected, isReady);
  const inbox = useSupportInbox(isReady);
  const { isAutomatic, isChoosing, presented, shown, target } = useHomeLocation(session, setToast);
  // True while the screen itself waits for something before a connect: the word of the service on
  // the access, or the first location. The session isn't busy yet at that point, so the view has
  // to be told separately.
  const [isWaiting, setWaiting] = useState(false);
  const isReconnectScheduled = useReconnectScheduled();
  // Turns false when a tunnel is up with no network under it. The session clock is hidden then,
  // although isConnected stays true.
  const hasNetwork = useUnderlyingNetwork(isConnected);
  const isOnline = useNetworkStatus();
  // The initializer runs once, so one toggle lasts as long as the screen. Made anew at each draw,
  // it would lose what it keeps between presses, such as isAsking.
  const [toggle] = useState(() => createConnectToggle(toggleServices));
  const isAsking = useStore(toggle.isAsking);
  // The view takes a milder look at the access than a press does. With an unknown account or
  // traffic that is back, nothing on the screen speaks of missing access, yet pressToggle still
  // has the service asked, because it goes by hasVpnAccess alone.
  const view = describeConnection(
    {
      isKnown,
      isBusy,
      isConnected,
      isDisconnecting,
      isReconnectScheduled,
      isWaiting,
      isAsking,
      hasNetwork,
      isOnline,
      hasVpnAccess: hasVpnAccess || isUnknown || isTrafficBack,
      hasError,
      isAutomatic,
      isChoosing,
      location: presented,
    },
    t,
  );
  useStatusAnnouncements(session, view, isOnline);
  useStillPage();
  useGrowthOffersRefresh(isReady, isConnected, streak.current);
  // The effect runs on each focus and again when its callback changes. Without useCallback, every
  // redraw of the focused tab would refresh the subscription.
  useFocusEffect(
    useCallback(() => {
      void refreshSubscription();
    }, [refreshSubscription]),
  );

  // Taken out of the session so that the effect below depends on this function and not on the
  // whole object.
  const { reset } = session;
  // Starts with the present value, so the first run of the effect doesn't pass for a change.
  const wasOnline = useRef(isOnline);
  // An error that arises while offline finds isOnline and wasOnline both false and stays on the
  // screen. When the network returns, the two differ for one run and the error is cleared.
  useEffect(() => {
    // An error from before the network went or came back says nothing about the next try, so it is cleared.
    if (isOnline !== wasOnline.current && hasError) reset();
    wasOnline.current = isOnline;
  }, [isOnline, hasError, reset]);

  const streakDays = streak.current;
  // The language isn't passed on, but it is a dependency, so a switch of language pushes the
  // snapshot again.
  useEffect(() => {
    // Until the tunnel's state is known, isConnected may be false although a tunnel runs, and the
    // snapshot would spread that.
    if (!isReady || !isKnown) return;
    // A failed push is dropped without notice. The next change of a dependency pushes again.
    pushSnapshot({ isConnected, isAutomatic, location: presented, streakDays }).catch(() => undefined);
  }, [isReady, isKnown, isConnected, isAutomatic, presented, streakDays, language]);

  /** What the device knows refuses nobody: only the service does. */
  const askService = async () => {
    // An old failure would show again between the answer and the connect.
    reset();
    setWaiting(true);
    const access = await confirmVpnAccess();
    setWaiting(false);
    // Only a clear 'ended' refuses. Whatever else comes back, such as no firm answer from the
    // service, lets the connect go on.
    return access !== 'ended';
  };
  const findTarget = async () => {
    // With a location on the screen, the target is looked up without a sign of waiting. With none,
    // as before the list has arrived, the toggle shows that it is working until the first one is
    // found.
    if (presented) return target();
    setWaiting(true);
    const first = await target();
    setWaiting(false);
    return first;
  };
  const pressToggle = async () => {
    // While the tunnel's state is unknown, a press only finds it out. Where that fails, it connects all the same.
    // The second tap of a double tap must not stop what the first one has found.
    if (!isKnown && !isBusy && (await lookAtTunnel()).isTunnelKnown) return toggle.noteAction();
    // This and the flags below belong to the draw in which the press was made, even after the
    // await above. The toggle thus acts on what the user saw when tapping.
    const { isReconnectPending } = view;
    // The access is either true or a function to call. An expired account, for instance, passes
    // askService. When the service says 'ended', that gives false, the answer is
    // 'home.choosePlanToConnect', and the plans open.
    const answer = await toggle.press({
      isBusy,
      isConnected,
      isDisconnecting,
      isReconnectPending,
      hasVpnAccess: hasVpnAccess || askService,
      findTarget,
    });
    // The line above the toggle may say the same already.
    if (answer && t(answer) !== view.subtitle) setToast(t(answer));
    // The account may have taken long to read, and the user gone elsewhere.
    if (answer === 'home.choosePlanToConnect' && navigation.isFocused()) navigation.navigate('Plans');
  };
  // Serves the toggle and the ConnectionError alike. Both take a plain callback, so a rejected
  // promise has to be dealt with here.
  const onToggle = () => {
    // A press fails when a step before the connect does, such as a question to the user. Another press may succeed.
    pressToggle().catch(() => setToast(t('common.tryLater')));
  };

  // While isMoving holds, the page takes no touches, so a tap can't hit something that has just
  // shifted under the finger.
  const { isMoving, onTopLayout } = useSteadyContent();
  // messagesAbove is where PAGE_SURFACES is cut in two. With 1, the first surface stands above the
  // header and the others in the second part, so no surface is drawn twice or left out.
  const { twoPanes, messagesAbove } = layout;
  const paddingBottom = insets.bottom + layout.bottomPadding;
  // Becomes the minimum height of the first pane when there are two. While it is 0, that pane
  // stretches to the height of its row instead.
  const { freeHeight, onPageLayout, onPartLayout } = useFreeHeight(paddingBottom);
  // An old error is held back while a new try is being set up. On a low layout it goes into the
  // second part through useNewsRoom, otherwise into the connection panel, so it doesn't show in
  // both.
  const trouble =
    session.error && !view.isSettingUp ? <ConnectionError session={session} onConnect={onToggle} /> : null;
  const troubleBeside = useNewsRoom(layout.isLow ? trouble : null, view.display === 'connecting');
  return (
    <View style={[styles.page, { backgroundColor: tokens.paper }, isMoving && styles.moving]}>
      <StatusBar
        translucent
        backgroundColor="transparent"
        barStyle={tokens.isDark ? 'light-content' : 'dark-content'}
      />
      <ScrollView
        onLayout={onPageLayout}
        showsVerticalScrollIndicator={false}
        contentContainerStyle={[
          styles.column,
          {
            maxWidth: layout.contentMaxWidth,
            paddingTop: insets.top + CR_PAGE_TOP_OFFSET,
            paddingBottom,
            ...sides,
          },
        ]}
      >
        <View onLayout={onPartLayout} style={twoPanes && homePanes.row}>
          {/* Longer cards beside the toggle must not push it out of sight. */}
          <View
            style={
              twoPanes && [
                homePanes.first,
                freeHeight > 0 ? [styles.atTop, { minHeight: freeHeight }] : styles.whole,
              ]
            }
          >
            <View onLayout={onTopLayout}>
              <PageMessages surfaces={PAGE_SURFACES.slice(0, messagesAbove)} />
              <HomeHeader isLow={layout.isLow} streak={streak} inbox={inbox} />
            </View>
            <HomeConnectionPanel
              wide={twoPanes}
              status={view.status}
              statusColor={tokens[view.statusTone]}
              dotColor={tokens[view.dotTone]}
              subtitle={view.subtitle}
              clock={
                <VpnSessionClock
                  visible={isConnected && hasNetwork}
                  style={[styles.clock, { color: tokens.inkDim }]}
                  hiddenStyle={styles.hidden}
                />
              }
              isKnown={isKnown || isBusy}
              toggle={{
                on: view.display === 'on',
                busy: view.display === 'connecting',
                connecting: view.isSettingUp,
                disconnecting: isDisconnecting,
                cancellable: view.display === 'connecting',
                onPress: onToggle,
                width: layout.toggleWidth,
              }}
              hint={view.hint}
            >
              {layout.isLow ? null : trouble}
            </HomeConnectionPanel>
          </View>
          <View style={twoPanes && [homePanes.second, !layout.isLow && styles.level]}>
            {troubleBeside.view}
            <PageMessages surfaces={PAGE_SURFACES.slice(messagesAbove)} />
            {/* Stands below the toggle, which must not move under a thumb when an incident becomes known. */}
            <HomeIncident
              isReady={isReady}
              isConnected={isConnected}
              hasError={hasError}
              isAutomatic={isAutomatic}
              location={isConnected ? presented : shown}
            />
            {/* A card that can't be drawn must not take the toggle with it. */}
            <CrashBoundary>
              <HomeCards location={shown} isAutomatic={isAutomatic} isChoosing={isChoosing} />
            </CrashBoundary>
          </View>
        </View>
      </ScrollView>
      {toast ? <Toast type="error" message={toast} onHide={() => setToast(null)} /> : null}
    </View>
  );
}

/**
 * Each group of messages has a boundary of its own, so one that can't be drawn takes neither the
 * header nor the toggle with it.
 */
function PageMessages({ surfaces }: { surfaces: readonly SlotSurface[] }) {
  return (
    <CrashBoundary>
      {surfaces.map((surface) => (
        <InAppSlot key={surface} surface={surface} style={styles.message} />
      ))}
    </CrashBoundary>
  );
}

/**
 * The style moving leaves the page visible and only keeps touches out. In clock, tabular-nums
 * gives all digits the same width, so the time doesn't shift sideways as it counts.
 */
const styles = StyleSheet.create({
  page: { flex: 1 },
  moving: { pointerEvents: 'none' },
  column: { flexGrow: 1, width: '100%', alignSelf: 'center' },
  message: { marginBottom: 12 },
  atTop: { alignSelf: 'flex-start' },
  whole: { alignSelf: 'stretch' },
  // Leaves out the height of the greeting, so that the cards stand level with the toggle.
  level: { paddingTop: 87 },
  clock: {
    fontSize: 13,
    lineHeight: 18,
    textAlign: 'center',
    fontFamily: Fonts.mono,
    fontVariant: ['tabular-nums'],
  },
  // Takes no room of its own, since the panel always keeps enough for the clock.
  hidden: { opacity: 0, position: 'absolute' },
});
