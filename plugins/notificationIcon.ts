import { AndroidConfig, withAndroidManifest, type ConfigPlugin } from 'expo/config-plugins';
import { withResource } from './androidResource';

const { addMetaDataItemToMainApplication, getMainApplicationOrThrow } = AndroidConfig.Manifest;
const SETTING = 'com.google.firebase.messaging.default_notification_icon';

/**
 * The picture beside a push message. The system draws only its outline, and of the application's own icon, which it
 * would take, that is a blank square.
 */
export const withNotificationIcon: ConfigPlugin = (given) =>
  withResource(
    withAndroidManifest(given, (change) => {
      const application = getMainApplicationOrThrow(change.modResults);
      addMetaDataItemToMainApplication(application, SETTING, '@drawable/notification_icon', 'resource');
      return change;
    }),
    'drawable/notification_icon.xml',
    SIGN,
  );

const SIGN = `<?xml version="1.0" encoding="utf-8"?>
<vector xmlns:android="http://schemas.android.com/apk/res/android"
    android:width="24dp" android:height="24dp" android:viewportWidth="24" android:viewportHeight="24">
  <path android:pathData="M17.85,6.15 A8.27,8.27 0 1,0 17.85,17.85"
      android:strokeColor="#ffffff" android:strokeWidth="3.4" android:strokeLineCap="round"/>
  <path android:pathData="M9.2,12 a2.8,2.8 0 1,0 5.6,0 a2.8,2.8 0 1,0 -5.6,0" android:fillColor="#ffffff"/>
</vector>
`;
