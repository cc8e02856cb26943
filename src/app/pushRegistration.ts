import { useEffect, useRef } from 'react';
import { afterInteractions } from '@/tools/afterInteractions';
import { trackAppOpenedPushEvent } from '@/api/pushEvents';
import {
  isPushNotificationsEnabledForUser,
  isPushSystemPermissionGranted,
} from '@/messaging/pushNotifications';
import { syncPushPreferenceFromBackend } from '@/messaging/pushPreference';
import {
  deleteLocalFcmToken,
  giveUpUnwantedToken,
  isFcmTokenRegistered,
  noteNewFcmToken,
  registerFcmTokenWithBackend,
} from '@/messaging/pushToken';
import { onReturn } from '@/platform/appState/onReturn';
import { pushMessaging } from '@/platform/pushMessaging';
import { flushAttribution } from '@/telemetry/attribution';
import { quietly } from '@/tools/quietly';

const DELAY_MS = 2500;

type UserId = string | number | undefined;

/**
 * Lets the backend reach this device's signed-in user: once for each user, and whenever the token changes. What isn't
 * done is tried at each return.
 */
export function usePushRegistration(isSignedIn: boolean, userId: UserId): void {
  const registration = useRef<{ userId: UserId; isDone: boolean } | null>(null);

  useEffect(() => {
    if (!isSignedIn) {
      registration.current = null;
      return;
    }
    const last = registration.current;
    const isSameUser = last !== null && (!userId || !last.userId || last.userId === userId);
    // A late run of an earlier user marks only its own record.
    const own = isSameUser ? last : { userId, isDone: false };
    own.userId = userId ?? own.userId;
    registration.current = own;
    if (own.isDone) return;
    const start = afterInteractions(() => {
      void flushAttribution();
      registerDevice().then(
        (isDone) => {
          own.isDone = isDone;
        },
        () => undefined,
      );
    }, DELAY_MS);
    return () => start.cancel();
  }, [isSignedIn, userId]);

  useEffect(() => {
    if (isSignedIn) return onReturn(() => void quietly(registerWhatIsMissing));
    // However the session ended, the service may still send the account's messages here.
    void deleteLocalFcmToken();
    return onReturn(() => void deleteLocalFcmToken());
  }, [isSignedIn]);

  useEffect(() => {
    if (!isSignedIn) return;
    let stop: (() => void) | undefined;
    const start = afterInteractions(() => {
      stop = pushMessaging.onTokenRefresh(() => void registerNewToken());
    });
    return () => {
      start.cancel();
      stop?.();
    };
  }, [isSignedIn]);
}

/** True when there is nothing left to do for this user, unless something has changed at a return. */
async function registerDevice(): Promise<boolean> {
  // Also for somebody who wants no messages: those of another account would come all the same.
  await giveUpUnwantedToken().catch(() => undefined);
  await syncPushPreferenceFromBackend().catch(() => undefined);
  if (!(await isPushNotificationsEnabledForUser())) return true;
  const isRegistered = await registerFcmTokenWithBackend();
  await trackAppOpenedPushEvent();
  return isRegistered;
}

/** The phone's settings may allow notifications by now, or the push service answer. */
async function registerWhatIsMissing(): Promise<void> {
  await giveUpUnwantedToken();
  if (isFcmTokenRegistered() || !(await isPushNotificationsEnabledForUser())) return;
  await registerFcmTokenWithBackend();
}

async function registerNewToken(): Promise<void> {
  noteNewFcmToken();
  if (await isPushSystemPermissionGranted()) await registerFcmTokenWithBackend();
}
