import { CommonActions, createNavigationContainerRef } from '@react-navigation/native';
import { keepGiftCode } from '@/core/pendingGift';
import type { RouteName, RouteParams, TabName, TabParams } from './routes';

/** The navigator, for code that is no screen. On a TV set it never becomes ready. */
export const rootNavigationRef = createNavigationContainerRef<RouteParams>();

const TEST_PERIOD_MS = 250;
const MAX_TESTS = 40;

/** Leaves nothing behind when the mounted stack has no such route. */
export function navigateRoot<N extends RouteName>(name: N, params?: RouteParams[N]): void {
  whenNavigationReady(() => rootNavigationRef.dispatch(CommonActions.navigate(name, params)));
}

/** Closes whatever lies over the tabs. */
export function navigateMainTab<T extends TabName>(tab: T, params?: TabParams[T]): void {
  whenNavigationReady(() => showTab(tab, params));
}

/** The widget shows the connection itself, so its links bring the home tab forward where there is one. */
export function showWidgetConnectScreen(): void {
  whenNavigationReady(() => {
    if (rootNavigationRef.getRootState()?.routeNames.includes('Main')) showTab('Home');
  });
}

function showTab(tab: TabName, params?: object): void {
  rootNavigationRef.dispatch(CommonActions.navigate('Main', { screen: tab, params }, { pop: true }));
}

/** Acts at once when the navigator is there; otherwise waits for it for a while, then gives up. */
function whenNavigationReady(act: () => void, testsLeft = MAX_TESTS): void {
  if (rootNavigationRef.isReady()) act();
  else if (testsLeft > 0) setTimeout(() => whenNavigationReady(act, testsLeft - 1), TEST_PERIOD_MS);
}

/** What a message brings is meant for its account, a link for whoever opens it. */
export function openGiftCode(token: string | undefined, meant: { isForAccount: boolean }): void {
  if (token) keepGiftCode(token, meant).catch(() => undefined);
  navigateRoot('GiftRedeem', token ? { token } : undefined);
}
