/*
 * Builds the bottom tabs from one table, which gives each its place, label and screen. The labels
 * are translated at each drawing and merged with badges that follow the upsell state and the
 * support inbox. Each screen gets an error boundary of its own and is drawn when first opened. Two
 * effects work beside this: one reaches for the profile screen ahead of time, the other refreshes
 * the support tickets and sends waiting push events when the user returns.
 */
import { createBottomTabNavigator, type BottomTabNavigationOptions } from '@react-navigation/bottom-tabs';
import { useEffect, type ComponentType } from 'react';
import { afterInteractions } from '@/tools/afterInteractions';
import { flushPushEvents } from '@/api/pushEvents';
import { queryClient, SUPPORT_TICKETS_QUERY_KEY } from '@/queries/queryClient';
import { useSupportInbox } from '@/queries/support';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { onReturn } from '@/platform/appState/onReturn';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { useUpsellState } from '@/session/upsell';
import { ProfileScreen } from '@/screens/account/ProfileScreen';
import { DevicesScreen } from '@/screens/devices/DevicesScreen';
import { HomeScreen } from '@/screens/home/HomeScreen';
import { SettingsScreen } from '@/screens/settings/SettingsScreen';
import { useRedesignTokens } from '@/ui/redesign';
import { CustomTabBarV2 } from './CustomTabBarV2';
import { ErrorBoundary } from './ErrorBoundary';
import type { TabName, TabParams } from '@/navigation/routes';
import { WITHOUT_HEADER } from './withoutHeader';

const Tab = createBottomTabNavigator<TabParams>();

/**
 * The order of the entries is the order of the tabs. Screens are given as functions, so that an
 * import is read only when its tab needs it; where imports are evaluated on first use, this also
 * puts off loading the module.
 */
const TABS: Record<TabName, { label: TextKey; screen: () => ComponentType }> = {
  Home: { label: 'nav.protection', screen: () => HomeScreen },
  Profile: { label: 'nav.subscription', screen: () => ProfileScreen },
  Devices: { label: 'nav.devices', screen: () => DevicesScreen },
  Settings: { label: 'nav.more', screen: () => SettingsScreen },
};
/**
 * Object.keys keeps the order of the table but is typed as plain strings, hence the cast.
 */
const TAB_NAMES = Object.keys(TABS) as TabName[];

const PRELOAD_DELAY_MS = 700;

export function MainTabs() {
  const { t } = useTranslation();
  const { paper } = useRedesignTokens();
  // Becomes the room below each scene, though never less than 8: an inset of 0 gives 8, one of 34
  // stays 34.
  const { bottom } = useSafeAreaInsets();
  // Spread over each tab's options after the label. Tabs without an entry here, such as Devices,
  // spread undefined, which adds nothing.
  const badges = useBadges();
  // Returns what onReturn gives back, so that React calls it as the cleanup and the listener ends
  // with the tabs.
  useEffect(() => refreshOnReturn(), []);
  useEffect(() => {
    // The tab that is most often opened next.
    const preload = afterInteractions(() => void TABS.Profile.screen(), PRELOAD_DELAY_MS);
    // Leaving before the delay is over drops the preload.
    return () => preload.cancel();
  }, []);

  return (
    <Tab.Navigator
      tabBar={(props) => <CustomTabBarV2 {...props} />}
      // A tab that fails leaves the others, and with them the way to disconnect.
      screenLayout={({ children }) => <ErrorBoundary>{children}</ErrorBoundary>}
      screenOptions={{
        ...WITHOUT_HEADER,
        lazy: true,
        sceneStyle: { backgroundColor: paper, paddingBottom: Math.max(bottom, 8) },
      }}
    >
      {TAB_NAMES.map((name) => (
        <Tab.Screen
          key={name}
          name={name}
          getComponent={TABS[name].screen}
          options={{ tabBarLabel: t(TABS[name].label), ...badges[name] }}
        />
      ))}
    </Tab.Navigator>
  );
}

/** The tabs with something new get a dot: a badge without a text. */
function useBadges(): { [name in TabName]?: BottomTabNavigationOptions } {
  const { t } = useTranslation();
  const { showUpsellBanner } = useUpsellState();
  // The number never shows on the dot. With 3 unread replies the badge is still empty, and the
  // count is only in the label for screen readers.
  const { unreadCount } = useSupportInbox();
  return {
    Profile: showUpsellBanner ? { tabBarBadge: '' } : {},
    Settings:
      unreadCount > 0
        ? { tabBarBadge: '', tabBarAccessibilityLabel: t('supportInbox.moreA11y', { count: unreadCount }) }
        : {},
  };
}

function refreshOnReturn(): () => void {
  return onReturn(() => {
    // The key matches by its beginning, so longer keys that start with it are fetched again too. A
    // failure is swallowed, as nobody waits for the result.
    queryClient.refetchQueries({ queryKey: SUPPORT_TICKETS_QUERY_KEY }).catch(() => undefined);
    void flushPushEvents();
  });
}
