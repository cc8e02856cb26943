/*
 * Answers the schedule's questions about the application by passing them to the modules that know.
 * No answer is kept here: language, route and app state are read at the moment of the call, so a
 * caller that has awaited something has to ask again.
 */
import { i18n } from '@/i18n/i18n';
import { rootNavigationRef } from '@/navigation/navigate';
import type { RouteName } from '@/navigation/routes';
import { isAlertOpen } from '@/platform/alerts';
import { appState } from '@/platform/appState';
import { onReturn } from '@/platform/appState/onReturn';
import { isTyping } from '@/platform/keyboard';
import { isWindowOpen } from '@/platform/modal/openWindows';
import { isVpnBusy, vpnMachine } from '@/vpn/vpnMachine';
import { fetchInAppMessageByKey, fetchInAppMessages } from '../inAppMessages';
import type { EngagementServices } from './schedule';
import { requestStoreReview } from './storeReview';
import { fetchActiveSurvey, fetchSurveyByKey } from './surveys';

/** The schedule's view of the running application. */
export const engagementServices: EngagementServices = {
  fetchActiveSurvey: (event) => fetchActiveSurvey({ event }),
  fetchSurveyByKey,
  fetchInAppMessages: () => fetchInAppMessages(locale()),
  fetchInAppMessageByKey: (key) => fetchInAppMessageByKey(locale(), key),
  requestStoreReview,
  isVpnBusy,
  isUserBusy: () => isWindowOpen() || isAlertOpen() || isTyping() || isUndisturbedScreen(),
  isInForeground: () => appState.current() === 'active',
  // The listener gets a boolean, not a change: `error` and `disconnecting` both arrive as false,
  // so it may hear false twice running.
  followConnection: (listener) => vpnMachine.subscribe(({ state }) => listener(state === 'connected')),
  followReturns: (listener) => onReturn(listener),
};

/**
 * A function, so that a change of language counts from the next fetch on.
 */
const locale = () => i18n.language || 'ru';

/** Here the user pays, signs in or leaves for good. */
const UNDISTURBED: ReadonlySet<string> = new Set<RouteName>([
  'Plans',
  'GrowthOffer',
  'SaveAccess',
  'Checkout',
  'GiftCheckout',
  'PaymentWebView',
  'PaySuccess',
  'DeviceLimit',
  'Register',
  'AccountAccess',
  'CheckoutEmailSignIn',
  'InviteCode',
  'Welcome',
  'AccountDeletion',
]);

function isUndisturbedScreen(): boolean {
  // Until navigation is ready there is no screen, and the screen alone doesn't make the user busy.
  const screen = rootNavigationRef.isReady() ? rootNavigationRef.getCurrentRoute()?.name : undefined;
  return screen !== undefined && UNDISTURBED.has(screen);
}
