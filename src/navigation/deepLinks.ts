import { SessionChanged } from '@/session/accountChange';
import { enterSession } from '@/session/enterSession';
import { apiService } from '@/api/apiService';
import { URL_SCHEME } from '@/core/constants';
import { appEvents } from '@/core/events';
import { fetchIsOnline } from '@/core/reachability';
import { isSignInRequested } from '@/core/signInRequest';
import { i18n } from '@/i18n/i18n';
import { isAlertOpen, showAlert } from '@/platform/alerts';
import { isWithinLast } from '@/tools/dates';
import { firstString } from '@/tools/jsonRecord';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import type { SessionActions } from '@/session/types';
import { rememberAttribution } from '@/telemetry/attribution';
import { navigateMainTab, navigateRoot, openGiftCode, showWidgetConnectScreen } from './navigate';

/** What follows the host word of a link; null when the link can't be read. */
type Query = URLSearchParams | null;

const ACTION_HOSTS: Readonly<Record<string, (query: Query) => void>> = {
  connect: showAndConnect,
  'widget-connect': showAndConnect,
  disconnect: () => appEvents.emit('ZavoruzAzuDeepLink', { action: 'disconnect' }),
  'payment-return': (query) =>
    appEvents.emit('YooKassaReturn', { id: query?.get('payment_id') ?? undefined }),
};

const SCREEN_HOSTS: Readonly<Record<string, (query: Query, isFromMessage: boolean) => void>> = {
  home: () => navigateMainTab('Home'),
  profile: () => navigateMainTab('Profile'),
  devices: () => navigateMainTab('Devices'),
  settings: () => navigateMainTab('Settings'),
  locations: () => navigateRoot('Locations'),
  plans: (query) => navigateRoot('Plans', paramsFrom(query, { context: 'context', source: 'source' })),
  gift: (query, isFromMessage) =>
    openGiftCode(query?.get('token') || undefined, { isForAccount: isFromMessage }),
  offer: (query) =>
    navigateRoot(
      'GrowthOffer',
      query
        ? paramsFrom(query, { offer_id: 'offerId', offerId: 'offerId', context: 'context', source: 'source' })
        : { offerId: 'annual' },
    ),
  checkout: (query) =>
    navigateRoot(
      'Checkout',
      paramsFrom(query, {
        planId: 'planId',
        plan_id: 'planId',
        context: 'context',
        source: 'source',
        checkoutSessionId: 'checkoutSessionId',
        checkout_session_id: 'checkoutSessionId',
      }),
    ),
  support: (query) => {
    if (!query) return navigateRoot('Support');
    const ticketId = query.get('ticketId') || query.get('ticket_id');
    navigateRoot('SupportChat', ticketId ? { ticketId } : undefined);
  },
  help: () => navigateRoot('Help'),
  routing: () => navigateRoot('Routing'),
  'save-access': () => navigateRoot('SaveAccess'),
};

/**
 * Follows a link that a message or an in-app action carries; false when it names nothing to do.
 * The links that sign somebody in are followed only when the system delivers them.
 */
export function handlePushDeepLink(link: string): boolean {
  return follow(link, true);
}

function follow(link: string, isFromMessage: boolean): boolean {
  const act = hostIn(ACTION_HOSTS, link) ?? hostIn(SCREEN_HOSTS, link);
  act?.(queryOf(link), isFromMessage);
  return act !== undefined;
}

/** Whether links with exactly this host word open a screen and do nothing else. */
export function isScreenHost(host: string): boolean {
  return Object.hasOwn(SCREEN_HOSTS, host);
}

/** Whether a link acts on the tunnel or a payment of this moment, in place of opening a screen. */
export function isActionLink(link: string): boolean {
  return hostIn(ACTION_HOSTS, link) !== undefined;
}

function showAndConnect(query: Query): void {
  showWidgetConnectScreen();
  connectTo(query?.get('location') || undefined);
}

function connectTo(locationId: string | undefined): void {
  appEvents.emit('ZavoruzAzuDeepLink', { action: 'connect', ...(locationId && { locationId }) });
}

/** The first word after the scheme decides, whatever follows it. */
function hostIn<T>(hosts: Readonly<Record<string, T>>, link: string): T | undefined {
  const host = Object.keys(hosts).find((name) => link.startsWith(`${URL_SCHEME}://${name}`));
  return host === undefined ? undefined : hosts[host];
}

/** Read as a web address, which `URL` understands on every engine. */
function queryOf(link: string): Query {
  try {
    return new URL(link.replace(`${URL_SCHEME}:`, 'https:')).searchParams;
  } catch {
    return null;
  }
}

/** Takes the keys in the given order; of two for one parameter the later counts. */
function paramsFrom(
  query: Query,
  names: Readonly<Record<string, string>>,
): Record<string, string> | undefined {
  const params: Record<string, string> = {};
  for (const [key, name] of Object.entries(names)) {
    const value = query?.get(key);
    if (value) params[name] = value;
  }
  return Object.keys(params).length > 0 ? params : undefined;
}

type LinkSession = Pick<SessionActions, 'linkTelegramAccount' | 'signInWithBackendSession'>;

const REPEAT_MS = 2500;

/** Kept outside of the interface: drawn anew, it gets the same link again, and must not sign in twice. */
let last = { link: '', at: 0 };
const tokensInFlight = new Set<string>();
const tokensConsumed = new Set<string>();

/** Follows a link that the system delivered. */
export function handleDeepLink(link: string, session: LinkSession): void {
  // The system sometimes delivers one tap twice.
  const isRepeated = link === last.link;
  if (isRepeated && isWithinLast(REPEAT_MS, last.at)) return;
  last = { link, at: Date.now() };
  void rememberAttribution(link);

  const signIn = hostIn(SIGN_IN_HOSTS, link);
  if (signIn) {
    const token = queryOf(link)?.get('token');
    // A link that has signed in already does nothing, so there is nothing to ask the user either.
    if (!token || isSpent(token)) return;
    // The question about it is still open.
    if (isRepeated && isAlertOpen()) return;
    void askBeforeReplacing(() => void signInOnce(token, () => signIn(token, session)));
    return;
  }
  if (hostIn(ACTION_HOSTS, link) === showAndConnect) rememberLocation(queryOf(link)?.get('location'));
  follow(link, false);
}

/**
 * Any web page can hold such a link: it mustn't exchange somebody's account for another one unasked. Not even that of
 * a guest who has paid nothing: what they pay for next would be a stranger's.
 */
async function askBeforeReplacing(enter: () => void): Promise<void> {
  const token = await storage.getAuthToken().catch(() => 'unreadable');
  if (!token || (await isSignInRequested())) return enter();
  const message = i18n.t('auth.otherAccountMessage');
  const losesText = await hasTextToLose();
  const whole = losesText ? `${message} ${i18n.t('settings.alertLogoutDraft')}` : message;
  showAlert(i18n.t('auth.otherAccountTitle'), whole, [
    { text: i18n.t('common.cancel'), style: 'cancel' },
    { text: i18n.t('auth.signIn'), onPress: enter },
  ]);
}

/** An unsent text to support outlives the change of account for a guest only. */
async function hasTextToLose(): Promise<boolean> {
  const read = (key: string) => storage.getString(key).catch(() => null);
  const [draft, isGuest] = await Promise.all([
    read(APP_STORAGE_KEYS.supportDraft),
    read(APP_STORAGE_KEYS.guestMode),
  ]);
  return Boolean(draft) && isGuest !== 'true';
}

/** The home tab reads the stored location when it comes to the front. */
function rememberLocation(locationId: string | null | undefined): void {
  if (!locationId || locationId === 'auto') return;
  storage.setString(APP_STORAGE_KEYS.deepLinkConnectLocationId, locationId).catch(() => undefined);
}

const SIGN_IN_HOSTS: Readonly<Record<string, (token: string, session: LinkSession) => Promise<boolean>>> = {
  'email-auth': async (token, session) => {
    const answer = await apiService.authEmailComplete(token);
    if (!answer.success) {
      showAlert(i18n.t(answer.unanswered ? 'auth.emailNetworkError' : 'auth.linkExpired'));
      return false;
    }
    const refreshToken = firstString(answer.data, ['refreshToken', 'refresh_token']);
    await enterSession(session, { ...answer.data, refreshToken });
    return true;
  },
  auth: async (token, session) => {
    const isSameSession = storage.sameSession();
    if (await session.linkTelegramAccount(token)) return true;
    // After another sign-in the link is of no interest any more.
    if (isSameSession()) {
      showAlert(i18n.t((await fetchIsOnline()) ? 'auth.linkExpired' : 'auth.emailNetworkError'));
    }
    return false;
  },
};

const isSpent = (token: string) => tokensInFlight.has(token) || tokensConsumed.has(token);

/** A token works once; one that failed may be tried again by opening its link again. */
async function signInOnce(token: string, signIn: () => Promise<boolean>): Promise<void> {
  if (isSpent(token)) return;
  tokensInFlight.add(token);
  try {
    if (await signIn()) tokensConsumed.add(token);
  } catch (error) {
    // After another sign-in or a logout the link is of no interest any more.
    if (!(error instanceof SessionChanged)) showAlert(i18n.t('auth.emailLoginFailed'));
  } finally {
    tokensInFlight.delete(token);
  }
}
