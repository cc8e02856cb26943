/*
 * Tells from the API level alone that older systems allow notifications, and leaves newer ones to
 * PermissionsAndroid.
 */
import { PermissionsAndroid } from 'react-native';
import { deviceInfo } from '../deviceInfo';
import type { NotificationPermission } from './types';

const { POST_NOTIFICATIONS } = PermissionsAndroid.PERMISSIONS;
/** Android 13, the first version that asks. */
const FIRST_LEVEL = 33;

export const notificationPermission: NotificationPermission = {
  isGranted: async () =>
    deviceInfo.apiLevel < FIRST_LEVEL || (await PermissionsAndroid.check(POST_NOTIFICATIONS)),
  async request() {
    // No dialog comes up where the answer is yes already: level 32 returns true here, and so does
    // an earlier grant.
    if (await notificationPermission.isGranted()) return true;
    return (await PermissionsAndroid.request(POST_NOTIFICATIONS)) === PermissionsAndroid.RESULTS.GRANTED;
  },
};
