import type { NativeStackNavigationOptions } from '@react-navigation/native-stack';
import type { ComponentType } from 'react';
import type { RouteName, RouteParams, TabName } from '@/navigation/routes';
import { layoutDirection } from '@/platform/layoutDirection';

/** Every screen there is, loaded when it is first shown. */
export const SCREENS: { readonly [name in RouteName | TabName]: () => ComponentType } = {
  Main: () => require('./MainTabs').MainTabs,
  Home: () => require('@/screens/home/HomeScreen').HomeScreen,
  Profile: () => require('@/screens/account/ProfileScreen').ProfileScreen,
  Devices: () => require('@/screens/devices/DevicesScreen').DevicesScreen,
  Settings: () => require('@/screens/settings/SettingsScreen').SettingsScreen,
  Trust: () => require('@/screens/account/TrustScreen').TrustScreen,
  AccountDeletion: () => require('@/screens/account/AccountDeletionScreen').AccountDeletionScreen,
  Locations: () => require('@/screens/locations/LocationsScreen').LocationsScreen,
  Register: () => require('@/screens/signIn/RegisterScreen').RegisterScreen,
  AccountAccess: () => require('@/screens/signIn/AccountAccessScreen').AccountAccessScreen,
  InviteCode: () => require('@/screens/signIn/InviteCodeScreen').InviteCodeScreen,
  Welcome: () => require('@/screens/signIn/WelcomeScreen').WelcomeScreen,
  CheckoutEmailSignIn: () => require('@/screens/signIn/WelcomeScreen').WelcomeScreen,
  Routing: () => require('@/screens/routing/RoutingScreen').RoutingScreen,
  SplitTunnel: () => require('@/screens/routing/SplitTunnelScreen').SplitTunnelScreen,
  NotificationSettings: () =>
    require('@/screens/settings/NotificationSettingsScreen').NotificationSettingsScreen,
  About: () => require('@/screens/help/AboutScreen').AboutScreen,
  Help: () => require('@/screens/help/HelpScreen').HelpScreen,
  ConnectionDiagnostics: () =>
    require('@/screens/repair/ConnectionDiagnosticsScreen').ConnectionDiagnosticsScreen,
  ConnectionSuccess: () => require('@/screens/home/ConnectionSuccessScreen').ConnectionSuccessScreen,
  Support: () => require('@/screens/support/SupportScreen').SupportScreen,
  SupportChat: () => require('@/screens/support/SupportChatScreen').SupportChatScreen,
  PayHistory: () => require('@/screens/account/PayHistoryScreen').PayHistoryScreen,
  GrowthOffer: () => require('@/screens/checkout/storePaymentRoutes').GrowthOfferRoute,
  Plans: () => require('@/screens/checkout/storePaymentRoutes').SubscriptionPlansRoute,
  Checkout: () => require('@/screens/checkout/storePaymentRoutes').SubscriptionCheckoutRoute,
  PaymentWebView: () => require('@/screens/checkout/storePaymentRoutes').PaymentWebViewRoute,
  PaySuccess: () => require('@/screens/checkout/PaySuccessScreen').PaySuccessScreen,
  SaveAccess: () => require('@/screens/plans/SaveAccessScreen').SaveAccessScreen,
  DeviceManage: () => require('@/screens/devices/DeviceManageScreen').DeviceManageScreen,
  GiftRedeem: () => require('@/screens/gifts/GiftRedeemRoute').GiftRedeemRoute,
  GiftCenter: () => require('@/screens/gifts/GiftCenterScreen').GiftCenterScreen,
  GiftCheckout: () => require('@/screens/gifts/GiftCheckoutScreen').GiftCheckoutScreen,
  GiftSuccess: () => require('@/screens/gifts/GiftSuccessScreen').GiftSuccessScreen,
  DeviceLimit: () => require('@/screens/devices/DeviceLimitScreen').DeviceLimitScreen,
};

/** In the main stack of a phone they rise from the bottom edge. */
const RISING: readonly RouteName[] = [
  'Locations',
  'Register',
  'AccountAccess',
  'ConnectionSuccess',
  'Trust',
  'About',
  'Help',
  'Routing',
  'ConnectionDiagnostics',
  'NotificationSettings',
  'SplitTunnel',
  'GiftRedeem',
  'PayHistory',
];

/** The first of each is where it starts. */
export const MAIN_STACK: readonly RouteName[] = [
  'Main',
  ...RISING,
  'SaveAccess',
  'Plans',
  'GiftCenter',
  'GiftCheckout',
  'GiftSuccess',
  'GrowthOffer',
  'Checkout',
  'PaymentWebView',
  'PaySuccess',
  'DeviceManage',
  'InviteCode',
  'Support',
  'SupportChat',
  'CheckoutEmailSignIn',
  'AccountDeletion',
];
export const DEVICE_LIMIT_STACK: readonly RouteName[] = [
  'DeviceLimit',
  'Plans',
  'Checkout',
  'PaySuccess',
  'PaymentWebView',
  'CheckoutEmailSignIn',
  'AccountDeletion',
];
export const SIGNED_OUT_STACK: readonly RouteName[] = ['Welcome', 'InviteCode', 'Register'];

/** A swipe must not take the user out of a payment or of a block. */
const WITHOUT_SWIPE: ReadonlySet<RouteName> = new Set(['DeviceLimit', 'PaymentWebView', 'PaySuccess']);

/** A gift link has a screen of its own: a second one must not disappear behind what became of the first. */
export function idGetterOf(name: RouteName) {
  return name === 'GiftRedeem' ? giftLinkId : undefined;
}

const giftLinkId = ({ params }: { params?: object }) => (params as RouteParams['GiftRedeem'])?.token;

/** The screens draw their own. The library would load and create one for each even if it's never shown. */
export const WITHOUT_HEADER = { headerShown: false, header: () => null };

export function optionsOf(
  name: RouteName,
  stack: readonly RouteName[],
  isCompact: boolean,
): NativeStackNavigationOptions {
  return { animation: animationOf(name, stack, isCompact), gestureEnabled: !WITHOUT_SWIPE.has(name) };
}

function animationOf(
  name: RouteName,
  stack: readonly RouteName[],
  isCompact: boolean,
): NativeStackNavigationOptions['animation'] {
  if (name === 'DeviceLimit' || (name === 'PaySuccess' && stack === MAIN_STACK)) return 'fade';
  if (RISING.includes(name) && stack === MAIN_STACK && isCompact) return 'slide_from_bottom';
  return layoutDirection.isRTL() ? 'slide_from_left' : 'slide_from_right';
}
