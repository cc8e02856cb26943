/*
 * Plays the system's question with an alert: the simulated push gets a function whose promise is
 * settled by the button pressed, true for "Allow" and false for the other.
 */
import { showAlert } from '../alerts';
import { simulatedPush } from '../simulated/push';
import type { NotificationPermission } from './types';

simulatedPush.answerPermissionWith(
  () =>
    new Promise((resolve) => {
      showAlert('Allow Corvath VPN to send you notifications?', undefined, [
        { text: 'Don’t allow', style: 'cancel', onPress: () => resolve(false) },
        { text: 'Allow', onPress: () => resolve(true) },
      ]);
    }),
);

export const notificationPermission: NotificationPermission = simulatedPush.permission;
