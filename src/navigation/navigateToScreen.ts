/*
 * Turns the screen name and loose data of a message into a navigation. `navigateToScreen` looks
 * the name up in a table whose entries pick out and clean the values that their screen takes, then
 * hand over to the helpers of `navigate`. The two targets that lead to another account pass
 * through `leaveGuestAccount` first.
 */
import { nonBlank } from '@/tools/jsonRecord';
import { leaveGuestAccount } from './leaveGuestAccount';
import { navigateMainTab, navigateRoot, openGiftCode } from './navigate';

type NavigationData = Readonly<Record<string, unknown>>;

const TARGETS: Readonly<Record<string, (data: NavigationData) => void>> = {
  Home: () => navigateMainTab('Home'),
  Profile: () => navigateMainTab('Profile'),
  Devices: () => navigateMainTab('Devices'),
  Settings: () => navigateMainTab('Settings'),
  // The tunnel's state stands on the home tab.
  ConnectionSuccess: () => navigateMainTab('Home'),
  // A numeric id becomes text; an empty or zero one opens the screen without parameters.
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
  // Without a ticket the id is an empty string, not absent.
  SupportChat: ({ ticketId, ticket_id }) =>
    navigateRoot('SupportChat', { ticketId: String(ticketId || ticket_id || '') }),
  Help: () => navigateRoot('Help'),
  Trust: () => navigateRoot('Trust'),
  About: () => navigateRoot('About'),
  Routing: () => navigateRoot('Routing'),
  SaveAccess: () => navigateRoot('SaveAccess'),
  Login: () => void leaveGuestAccount(() => navigateRoot('AccountAccess', { intent: 'login' })),
  Register: () => void leaveGuestAccount(() => navigateRoot('Register')),
};

/** Opens the screen that a message names, with what the message carries for it. Unknown names do nothing. */
export function navigateToScreen(target: string, data: NavigationData): void {
  // `hasOwn` keeps out inherited names such as "constructor", which a plain lookup would find and
  // call.
  if (Object.hasOwn(TARGETS, target)) TARGETS[target]!(data);
}

/**
 * Must stay a function declaration: the table above reads it while the module loads, before this
 * line is reached. Without a usable token the gift screen still opens, only empty.
 */
function openGift(data: NavigationData): void {
  openGiftCode(nonBlank(data.token), { isForAccount: true });
}

/**
 * Gives the purchase screens one spelling of their parameters, the camel-case key winning over the
 * other. From { plan_id: 'month', source: ' ' } comes { planId: 'month' }.
 */
function purchaseParams(data: NavigationData): Record<string, string> | undefined {
  const params = {
    context: nonBlank(data.context),
    source: nonBlank(data.source),
    planId: nonBlank(data.planId) ?? nonBlank(data.plan_id),
    checkoutSessionId: nonBlank(data.checkoutSessionId) ?? nonBlank(data.checkout_session_id),
    offerId: nonBlank(data.offerId) ?? nonBlank(data.offer_id),
  };
  // Keys without a value are dropped altogether, and when none is left the route gets no
  // parameters at all.
  const present = Object.entries(params).filter((entry): entry is [string, string] => entry[1] !== undefined);
  return present.length > 0 ? Object.fromEntries(present) : undefined;
}
