import { CommonActions, createNavigationContainerRef } from '@react-navigation/native';
import { keepGiftCode } from '@/core/pendingGift';
import { nonBlank } from '@/tools/jsonRecord';
import { leaveGuestAccount } from './leaveGuestAccount';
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

type NavigationData = Readonly<Record<string, unknown>>;

const TARGETS: Readonly<Record<string, (data: NavigationData) => void>> = {
  Home: () => navigateMainTab('Home'),
  Profile: () => navigateMainTab('Profile'),
  Devices: () => navigateMainTab('Devices'),
  Settings: () => navigateMainTab('Settings'),
  // The tunnel's state stands on the home tab.
  ConnectionSuccess: () => navigateMainTab('Home'),
  DeviceManage: ({ deviceId }) =>
    navigateRoot('DeviceManage', deviceId ? { deviceId: String(deviceId) } : undefined),
  Gift: openGift,
  GiftRedeem: openGift,
  Locations: () => navigateRoot('Locations'),
  Plans: (data) => navigateRoot('Plans', purchaseParams(data)),
  GrowthOffer: (data) => navigateRoot('GrowthOffer', purchaseParams(data)),
  Checkout: (data) => navigateRoot('Checkout', purchaseParams(data)),
  // A message can't carry on a payment; the history shows how it went.
  PaymentWebView: () => navigateRoot('PayHistory'),
  PaySuccess: () => navigateRoot('PayHistory'),
  PayHistory: () => navigateRoot('PayHistory'),
  Support: () => navigateRoot('Support'),
  SupportChat: ({ ticketId, ticket_id }) =>
    navigateRoot('SupportChat', { ticketId: String(ticketId || ticket_id || '') }),
  Help: () => navigateRoot('Help'),
  Trust: () => navigateRoot('Trust'),
  About: () => navigateRoot('About'),
  Routing: () => navigateRoot('Routing'),
  SaveAccess: () => navigateRoot('SaveAccess'),
  Login: () => void leaveGuestAccount(() => navigateRoot('AccountAccess', { intent: 'login' }), saveAccount),
  Register: () => void leaveGuestAccount(() => navigateRoot('Register'), saveAccount),
};

function saveAccount(): void {
  navigateRoot('AccountAccess', { intent: 'save' });
}

/** Opens the screen that a message names, with what the message carries for it. Unknown names do nothing. */
export function navigateToScreen(target: string, data: NavigationData): void {
  if (Object.hasOwn(TARGETS, target)) TARGETS[target]!(data);
}

function openGift(data: NavigationData): void {
  openGiftCode(nonBlank(data.token), { isForAccount: true });
}

/** What a message brings is meant for its account, a link for whoever opens it. */
export function openGiftCode(token: string | undefined, meant: { isForAccount: boolean }): void {
  if (token) keepGiftCode(token, meant).catch(() => undefined);
  navigateRoot('GiftRedeem', token ? { token } : undefined);
}

function purchaseParams(data: NavigationData): Record<string, string> | undefined {
  const params = {
    context: nonBlank(data.context),
    source: nonBlank(data.source),
    planId: nonBlank(data.planId) ?? nonBlank(data.plan_id),
    checkoutSessionId: nonBlank(data.checkoutSessionId) ?? nonBlank(data.checkout_session_id),
    offerId: nonBlank(data.offerId) ?? nonBlank(data.offer_id),
  };
  const present = Object.entries(params).filter((entry): entry is [string, string] => entry[1] !== undefined);
  return present.length > 0 ? Object.fromEntries(present) : undefined;
}
