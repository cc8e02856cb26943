import type { NativeStackNavigationOptions } from '@react-navigation/native-stack';
import type { ComponentType } from 'react';
import type { RouteName, RouteParams } from '@/navigation/routes';
import { layoutDirection } from '@/platform/layoutDirection';
import { MainTabs } from './MainTabs';
import { AccountDeletionScreen } from '@/screens/account/AccountDeletionScreen';
import { PayHistoryScreen } from '@/screens/account/PayHistoryScreen';
import { TrustScreen } from '@/screens/account/TrustScreen';
import { PaySuccessScreen } from '@/screens/checkout/PaySuccessScreen';
import { DeviceLimitScreen } from '@/screens/devices/DeviceLimitScreen';
import { DeviceManageScreen } from '@/screens/devices/DeviceManageScreen';
import { GiftCenterScreen } from '@/screens/gifts/GiftCenterScreen';
import { GiftCheckoutScreen } from '@/screens/gifts/GiftCheckoutScreen';
import { GiftRedeemRoute } from '@/screens/gifts/GiftRedeemRoute';
import { GiftSuccessScreen } from '@/screens/gifts/GiftSuccessScreen';
import { AboutScreen } from '@/screens/help/AboutScreen';
import { HelpScreen } from '@/screens/help/HelpScreen';
import { ConnectionSuccessScreen } from '@/screens/home/ConnectionSuccessScreen';
import { LocationsScreen } from '@/screens/locations/LocationsScreen';
import { SaveAccessScreen } from '@/screens/plans/SaveAccessScreen';
import { ConnectionDiagnosticsScreen } from '@/screens/repair/ConnectionDiagnosticsScreen';
import { RoutingScreen } from '@/screens/routing/RoutingScreen';
import { SplitTunnelScreen } from '@/screens/routing/SplitTunnelScreen';
import { NotificationSettingsScreen } from '@/screens/settings/NotificationSettingsScreen';
import { AccountAccessScreen } from '@/screens/signIn/AccountAccessScreen';
import { InviteCodeScreen } from '@/screens/signIn/InviteCodeScreen';
import { RegisterScreen } from '@/screens/signIn/RegisterScreen';
import { WelcomeScreen } from '@/screens/signIn/WelcomeScreen';
import { SupportChatScreen } from '@/screens/support/SupportChatScreen';
import { SupportScreen } from '@/screens/support/SupportScreen';
import {
  GrowthOfferRoute,
  PaymentWebViewRoute,
  SubscriptionCheckoutRoute,
  SubscriptionPlansRoute,
} from './storePaymentRoutes';

/** Every screen but the tabs. Each is loaded when it is first shown, since imports take effect where they are used. */
export const SCREENS: { readonly [name in RouteName]: name extends Stacked ? () => ComponentType : NoStack } =
  {
    Main: () => MainTabs,
    Trust: () => TrustScreen,
    AccountDeletion: () => AccountDeletionScreen,
    Locations: () => LocationsScreen,
    Register: () => RegisterScreen,
    AccountAccess: () => AccountAccessScreen,
    InviteCode: () => InviteCodeScreen,
    Welcome: () => WelcomeScreen,
    CheckoutEmailSignIn: () => WelcomeScreen,
    Routing: () => RoutingScreen,
    SplitTunnel: () => SplitTunnelScreen,
    NotificationSettings: () => NotificationSettingsScreen,
    About: () => AboutScreen,
    Help: () => HelpScreen,
    ConnectionDiagnostics: () => ConnectionDiagnosticsScreen,
    ConnectionSuccess: () => ConnectionSuccessScreen,
    Support: () => SupportScreen,
    SupportChat: () => SupportChatScreen,
    PayHistory: () => PayHistoryScreen,
    GrowthOffer: () => GrowthOfferRoute,
    Plans: () => SubscriptionPlansRoute,
    Checkout: () => SubscriptionCheckoutRoute,
    PaymentWebView: () => PaymentWebViewRoute,
    PaySuccess: () => PaySuccessScreen,
    SaveAccess: () => SaveAccessScreen,
    DeviceManage: () => DeviceManageScreen,
    GiftRedeem: () => GiftRedeemRoute,
    GiftCenter: () => GiftCenterScreen,
    GiftCheckout: () => GiftCheckoutScreen,
    GiftSuccess: () => GiftSuccessScreen,
    DeviceLimit: () => DeviceLimitScreen,
  };

/** Screens that rise from the bottom edge when they open in a phone's main stack. */
const RISING = [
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
] as const satisfies readonly RouteName[];

/** The first screen of each stack is the one that it starts with. */
export const MAIN_STACK = [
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
] as const satisfies readonly RouteName[];
export const DEVICE_LIMIT_STACK = [
  'DeviceLimit',
  'Plans',
  'Checkout',
  'PaySuccess',
  'PaymentWebView',
  'CheckoutEmailSignIn',
  'AccountDeletion',
] as const satisfies readonly RouteName[];
export const SIGNED_OUT_STACK = ['Welcome', 'InviteCode', 'Register'] as const satisfies readonly RouteName[];

type Stacked = (typeof MAIN_STACK | typeof DEVICE_LIMIT_STACK | typeof SIGNED_OUT_STACK)[number];
/** What the compiler says of a screen that could never be opened. */
type NoStack = 'This screen stands in no stack';

/** A swipe must not take the user out of a payment or of a block. */
const WITHOUT_SWIPE: ReadonlySet<RouteName> = new Set(['DeviceLimit', 'PaymentWebView', 'PaySuccess']);

/**
 * Screens that are open once at most: a link or message that names one brings the open one to the front. Of two
 * copies, the rules of one would undo those of the other, and one purchase would lie over the next.
 */
const OPEN_ONCE: ReadonlySet<RouteName> = new Set(['Routing', 'Plans', 'Checkout']);

/** Each gift link opens its own screen: the second gift must not bring back the result of the first. */
export function idGetterOf(name: RouteName) {
  if (OPEN_ONCE.has(name)) return () => name;
  return name === 'GiftRedeem' ? giftLinkId : undefined;
}

const giftLinkId = ({ params }: { params?: object }) => (params as RouteParams['GiftRedeem'])?.token;

export function optionsOf(
  name: RouteName,
  stack: readonly RouteName[],
  isCompact: boolean,
): NativeStackNavigationOptions {
  return { animation: animationOf(name, stack, isCompact), gestureEnabled: !WITHOUT_SWIPE.has(name) };
}

const isRising = (name: RouteName) => RISING.some((rising) => rising === name);

function animationOf(
  name: RouteName,
  stack: readonly RouteName[],
  isCompact: boolean,
): NativeStackNavigationOptions['animation'] {
  if (name === 'DeviceLimit' || (name === 'PaySuccess' && stack === MAIN_STACK)) return 'fade';
  if (isRising(name) && stack === MAIN_STACK && isCompact) return 'slide_from_bottom';
  return layoutDirection.isRTL() ? 'slide_from_left' : 'slide_from_right';
}
