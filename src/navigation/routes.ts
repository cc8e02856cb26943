import type { NavigatorScreenParams } from '@react-navigation/native';
import type { GiftProduct } from '@/api/commerceRecords';
import type { Device } from '@/core/records';

/** Where a purchase began; it travels unchanged up to the payment. */
interface PurchaseOrigin {
  context?: string;
  source?: string;
}

export interface PlansRouteParams extends PurchaseOrigin {
  /** The smallest number of devices that a listed plan may have. */
  minDevices?: number;
  /** The term to preselect: "month", "3m" or "year". */
  period?: string;
}

export interface GrowthOfferRouteParams extends PurchaseOrigin {
  offerId?: string;
  closeDelaySeconds?: number;
}

export interface CheckoutRouteParams extends PurchaseOrigin {
  planId?: string;
  amountRub?: number;
  devices?: number;
  rateId?: number;
  label?: string;
  checkoutSessionId?: string;
  offerId?: string;
  nextAmountRub?: number;
}

export interface PaymentWebViewRouteParams extends PurchaseOrigin {
  paymentId?: string;
  confirmationUrl?: string;
  planId?: string;
  amountRub?: number;
  devices?: number;
  method?: string;
  checkoutSessionId?: string;
  offerId?: string;
  /** Absent for plans and add-ons. */
  paymentKind?: 'extra_device' | 'gift';
  giftOrderId?: string;
  giftAttemptStorageKey?: string;
}

export interface PaySuccessRouteParams {
  planId?: string;
  amountRub?: number;
  devices?: number;
  method?: string;
  offerId?: string;
}

export type TabParams = {
  Home: undefined;
  Profile: undefined;
  Devices: undefined;
  Settings: undefined;
};

export type RouteParams = {
  DeviceLimit: undefined;
  Main: NavigatorScreenParams<TabParams> | undefined;
  Locations: { selectedLocationId?: string } | undefined;
  Register: undefined;
  /** `reason` says why a guest was led here: only an owner can switch the renewal off. */
  AccountAccess: { intent?: 'login' | 'save'; reason?: 'renewal' } | undefined;
  ConnectionSuccess: { tunnelIp?: string; locationLabel?: string } | undefined;
  Trust: undefined;
  About: undefined;
  Help: undefined;
  Routing: undefined;
  ConnectionDiagnostics: undefined;
  NotificationSettings: undefined;
  SplitTunnel: undefined;
  SaveAccess: undefined;
  Plans: PlansRouteParams | undefined;
  GiftCenter: undefined;
  GiftCheckout: { product: GiftProduct };
  GiftRedeem: { token?: string } | undefined;
  GiftSuccess: { orderId: string };
  GrowthOffer: GrowthOfferRouteParams | undefined;
  Checkout: CheckoutRouteParams | undefined;
  PaymentWebView: PaymentWebViewRouteParams;
  PaySuccess: PaySuccessRouteParams | undefined;
  PayHistory: undefined;
  DeviceManage:
    { device?: Device; deviceId?: string; ownerLabel?: string; isCurrentDevice?: boolean } | undefined;
  InviteCode: undefined;
  Support: undefined;
  SupportChat: { ticketId?: string; ticket_id?: string; forceNew?: boolean; source?: string } | undefined;
  Welcome: undefined;
  CheckoutEmailSignIn: { email?: string } | undefined;
  AccountDeletion: undefined;
};

export type TabName = keyof TabParams;
export type RouteName = keyof RouteParams;

// Screens get their navigation typed without naming these types.
declare global {
  namespace ReactNavigation {
    // eslint-disable-next-line @typescript-eslint/no-empty-object-type
    interface RootParamList extends RouteParams {}
  }
}
