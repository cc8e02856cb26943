import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { isActionLink } from '@/navigation/deepLinks';
import { links } from '@/platform/links';
import { pushMessaging } from '@/platform/pushMessaging';
import { PAYMENT_HISTORY_QUERY_KEY, queryClient, SUPPORT_TICKETS_QUERY_KEY } from '@/queries/queryClient';
import { SERVICE_INCIDENTS_QUERY_KEY } from '@/queries/serviceIncidents';
import { textOf } from '@/tools/jsonRecord';
import { consumePendingPushPayload, forgetPendingPush } from './pendingPush';
import { handlePushNavigationPayload } from './pushNavigation';
import { isPaymentSuccessPush, pushIdOf, type PushData } from './pushPayload';

type RefreshSubscription = (options: { force: boolean }) => Promise<unknown>;

/** What the user has opened: the service may hand over one notification twice. */
const followed = new Set<string>();
/** Asked for once in a process: later the push service answers with whichever notification was opened last. */
let launchMessage: Promise<PushData | null> | null = null;
/** The launch message once the start has led where it should: what waits after that is left for the next start. */
const STARTED = Promise.resolve(null);
let openedEarly: PushData | null = null;

/** A new start of the interface may come from a notification of its own. */
export function expectLaunchMessage(): void {
  launchMessage = null;
  openedEarly = null;
}

/** What is opened while nobody is signed in waits for its account and its screens, until the result is called. */
export function holdPushMessages(): () => void {
  return pushMessaging.onOpened((data) => {
    openedEarly = data;
  });
}

/**
 * Brings up to date what messages are about and goes where opened ones lead, for the account that is signed in,
 * until the result is called. Without `hasScreens` there is nowhere to go yet.
 */
export function followPushMessages(
  accountId: string,
  refreshSubscription: RefreshSubscription,
  hasScreens = true,
): () => void {
  let isCurrent = true;
  const refresh = (data: PushData) => refreshFrom(data, refreshSubscription);

  const since = accountSince(accountId);
  /** The system's list may still hold messages that were meant for the account before. */
  const isOwn = async (data: PushData) => Number(data.sent_time) > (await since);

  const lead = (data: PushData) => {
    refresh(data);
    handlePushNavigationPayload(data);
  };

  const open = (data: PushData) => {
    const id = nameOf(data);
    if (followed.has(id)) return;
    followed.add(id);
    void forgetPendingPush(data);
    lead(data);
  };

  const start = async () => {
    launchMessage ??= readLaunchMessage().catch(() => null);
    const [waiting, launch, link] = await Promise.all([
      launchMessage === STARTED ? null : consumePendingPushPayload(),
      launchMessage,
      links.getInitialURL().catch(() => null),
    ]);
    const opened = openedEarly ?? launch;
    const tapped = opened && (await isOwn(opened)) ? opened : null;
    if (!isCurrent) return;
    launchMessage = STARTED;
    openedEarly = null;
    if (tapped) open(tapped);
    if (!waiting || followed.has(nameOf(waiting))) return;
    // The start already leads somewhere: to another message, or where the widget or a payment's way back points.
    if (tapped || link) refresh(waiting);
    // Its notification is still there, and leads when it is opened.
    else lead(withoutActions(waiting));
  };

  const openOwn = async (data: PushData) => {
    if ((await isOwn(data)) && isCurrent) open(data);
  };

  if (hasScreens) void start();
  const stops = [
    hasScreens ? pushMessaging.onOpened((data) => void openOwn(data)) : holdPushMessages(),
    pushMessaging.onMessage(refresh),
  ];
  return () => {
    isCurrent = false;
    for (const stop of stops) stop();
  };
}

/** When this account took the place of another one on this device; 0 if it is the first here. */
async function accountSince(accountId: string): Promise<number> {
  const key = APP_STORAGE_KEYS.pushAccount;
  const last = await storage.getString(key).catch(() => 'unreadable');
  const isSame = last === null || last.endsWith(` ${accountId}`);
  // The clock may have been ahead when the account came.
  const since = Math.min(isSame ? Number.parseInt(last ?? '0', 10) : Infinity, Date.now());
  await storage.setString(key, `${since} ${accountId}`).catch(() => undefined);
  return since;
}

/**
 * From its list of recent applications the system starts one just as it was started before, notification and all:
 * days later the same message must lead nowhere.
 */
async function readLaunchMessage(): Promise<PushData | null> {
  // After a window that was swiped away the push service first repeats what was opened there.
  const former = await pushMessaging.getLaunchMessage();
  const message = (await pushMessaging.getLaunchMessage()) ?? former;
  if (!message) return null;
  const id = nameOf(message);
  const last = await storage.getString(APP_STORAGE_KEYS.launchPushId).catch(() => null);
  if (last === id || followed.has(id)) return null;
  await storage.setString(APP_STORAGE_KEYS.launchPushId, id).catch(() => undefined);
  return message;
}

/** Without a name of its own, the moment in which it was sent tells it from others. */
const nameOf = (data: PushData) => pushIdOf(data) || textOf(data.sent_time);

/** Nobody may have seen a waiting message: it must not turn today's tunnel on or off. */
function withoutActions(data: PushData): PushData {
  const isAction = (value: unknown) => isActionLink(textOf(value).trim());
  return Object.fromEntries(Object.entries(data).filter(([, value]) => !isAction(value)));
}

function refreshFrom(data: PushData, refreshSubscription: RefreshSubscription): void {
  const mentions = (word: string, keys: string[]) =>
    keys.some((key) => textOf(data[key]).toLowerCase().includes(word));

  if (
    data.ticketId ||
    data.ticket_id ||
    mentions('support', ['screen', 'action', 'action_target', 'deep_link', 'type'])
  ) {
    void queryClient.invalidateQueries({ queryKey: SUPPORT_TICKETS_QUERY_KEY });
  }
  if (mentions('incident', ['type', 'screen', 'action', 'deep_link'])) {
    void queryClient.invalidateQueries({ queryKey: SERVICE_INCIDENTS_QUERY_KEY });
  }
  if (isPaymentSuccessPush(data)) {
    void queryClient.invalidateQueries({ queryKey: PAYMENT_HISTORY_QUERY_KEY });
    refreshSubscription({ force: true }).catch(() => undefined);
  }
}
