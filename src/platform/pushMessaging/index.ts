/*
 * Adapts the Firebase messaging library to `PushMessaging`, reducing its messages to plain data.
 * Subscriptions go through `listen`, which absorbs a failure to set up; requests don't, so their
 * errors reach the caller as rejections.
 */
import type * as Library from '@react-native-firebase/messaging';
import type { PushMessaging } from './types';

export type { PushData } from './types';

export const pushMessaging: PushMessaging = {
  setBackgroundHandler(handler) {
    listen(() => {
      library().setBackgroundMessageHandler(service(), async (message) => {
        await handler(dataOf(message));
      });
    });
  },
  async getLaunchMessage() {
    const message = await library().getInitialNotification(service());
    return message ? dataOf(message) : null;
  },
  onOpened: (listener) =>
    listen(() => library().onNotificationOpenedApp(service(), (message) => listener(dataOf(message)))),
  onMessage: (listener) =>
    listen(() => library().onMessage(service(), (message) => listener(dataOf(message)))),
  onTokenRefresh: (listener) => listen(() => library().onTokenRefresh(service(), () => listener())),
  enableAutoInit: async () => library().setAutoInitEnabled(service(), true),
  getToken: async () => library().getToken(service()),
  deleteToken: async () => library().deleteToken(service()),
};

/**
 * Callers can always call the result: it does nothing when `subscribe` throws or, as with the
 * background handler, returns nothing.
 */
function listen(subscribe: () => (() => void) | void): () => void {
  const nothing = () => undefined;
  try {
    return subscribe() ?? nothing;
  } catch {
    return nothing;
  }
}

/**
 * `sent_time` comes last, so it replaces a data entry of that name; a message without a time gets
 * '0'.
 */
const dataOf = ({ data, sentTime }: Library.RemoteMessage) => ({ ...data, sent_time: String(sentTime ?? 0) });
const service = () => library().getMessaging();

/** Loaded when it is needed: it asks for its native half at once. */
function library(): typeof Library {
  return require('@react-native-firebase/messaging');
}
