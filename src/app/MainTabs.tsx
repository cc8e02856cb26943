import { createBottomTabNavigator, type BottomTabNavigationOptions } from '@react-navigation/bottom-tabs';
import { useEffect } from 'react';
import { afterInteractions } from '@/tools/afterInteractions';
import { flushPushEvents } from '@/api/pushEvents';
import { queryClient, SUPPORT_TICKETS_QUERY_KEY } from '@/queries/queryClient';
import { useSupportInbox } from '@/queries/support';
import { useTranslation } from '@/i18n/useTranslation';
import { onReturn } from '@/platform/appState/onReturn';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { useUpsellState } from '@/session/upsell';
import { useRedesignTokens } from '@/ui/redesign';
import { CustomTabBarV2 } from './CustomTabBarV2';
import { ErrorBoundary } from './ErrorBoundary';
import type { TabName, TabParams } from '@/navigation/routes';
import { SCREENS, WITHOUT_HEADER } from './screens';

const Tab = createBottomTabNavigator<TabParams>();

const LABELS: Record<TabName, string> = {
  Home: 'nav.protection',
  Profile: 'nav.subscription',
  Devices: 'nav.devices',
  Settings: 'nav.more',
};
const TABS = Object.keys(LABELS) as TabName[];

const PRELOAD_DELAY_MS = 700;

export function MainTabs() {
  const { t } = useTranslation();
  const { paper } = useRedesignTokens();
  const { bottom } = useSafeAreaInsets();
  const badges = useBadges();
  useEffect(() => refreshOnReturn(), []);
  useEffect(() => {
    // The tab that is most often opened next.
    const preload = afterInteractions(() => void SCREENS.Profile(), PRELOAD_DELAY_MS);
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
        freezeOnBlur: true,
        sceneStyle: { backgroundColor: paper, paddingBottom: Math.max(bottom, 8) },
      }}
    >
      {TABS.map((name) => (
        <Tab.Screen
          key={name}
          name={name}
          getComponent={SCREENS[name]}
          options={{ tabBarLabel: t(LABELS[name]), ...badges[name] }}
        />
      ))}
    </Tab.Navigator>
  );
}

/** Shown as dots, so the text is empty. */
function useBadges(): { [name in TabName]?: BottomTabNavigationOptions } {
  const { t } = useTranslation();
  const { showUpsellBanner } = useUpsellState();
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
    queryClient.refetchQueries({ queryKey: SUPPORT_TICKETS_QUERY_KEY }).catch(() => undefined);
    void flushPushEvents();
  });
}
