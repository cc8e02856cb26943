/*
 * Provides the push switch and the row that leads to the categories. Turning on starts at once,
 * turning off waits for a confirmation, and both run through change, which holds the wanted
 * position until the work ends with the real one. If the system refuses, its settings are offered,
 * and a return from there finishes the turning on without another press.
 */
import { useNavigation } from '@react-navigation/native';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { Translate } from '@/i18n/useTranslation';
import {
  disablePushNotifications,
  enablePushNotifications,
  isPushNotificationsEnabledForUser,
  isPushSystemPermissionGranted,
} from '@/messaging/pushNotifications';
import { syncPushPreferenceFromBackend } from '@/messaging/pushPreference';
import { showAlert } from '@/platform/alerts';
import { onReturn } from '@/platform/appState/onReturn';
import type { CRRowProps } from '@/ui/CRRow';
import { CRSwitch } from '@/ui/CRSwitch';
import { offerSystemSettings } from '@/screens/shared/offerSystemSettings';
import { usePushState } from './usePushState';

/** The push switch, and the way to what is sent. */
export function usePushRows(t: Translate): CRRowProps[] {
  const navigation = useNavigation();
  const { isOn, isBusy, choose } = usePushSwitch(t);
  const label = t('settings.pushNotifications');
  return [
    {
      icon: 'bell-ring',
      label,
      sub: t(isOn ? 'settings.pushEnabled' : 'settings.pushDisabled'),
      right: <CRSwitch value={isOn} onValueChange={isBusy ? undefined : choose} accessibilityLabel={label} />,
    },
    {
      icon: 'list-filter',
      label: t('settings.notificationCategories'),
      sub: t(isOn ? 'settings.notificationCategoriesSub' : 'settings.notificationCategoriesDisabled'),
      // Stays open to presses while push is off; only the text above changes.
      onPress: () => navigation.navigate('NotificationSettings'),
    },
  ];
}

function usePushSwitch(t: Translate) {
  const { isOn, show } = usePushState();
  /** What the user chose, until it is done. */
  const [wanted, setWanted] = useState<boolean | null>(null);
  const isAllowing = useRef(false);

  const change = async (next: boolean, work: () => Promise<boolean>) => {
    setWanted(next);
    // The work answers with the state now in force, and an error counts as off. Passing it through
    // show also outdates a read still under way, which could otherwise overwrite it.
    show(await work().catch(() => false));
    setWanted(null);
  };
  const turnOn = async () => {
    if (await enablePushNotifications()) return true;
    const isAllowed = await isPushSystemPermissionGranted();
    if (!isAllowed) offerSettings();
    // Enabling failed, so the preference is synced and then read again, and the switch shows that
    // result, not the wish. The try-later alert is kept for the case where the system did allow
    // it; otherwise the settings offer has already spoken.
    await syncPushPreferenceFromBackend();
    const isStillOn = await isPushNotificationsEnabledForUser();
    if (isAllowed && !isStillOn) showAlert(t('settings.pushNotifications'), t('common.tryLater'));
    return isStillOn;
  };
  // Turned round because change expects whether push is on: a successful disable gives false.
  const turnOff = async () => !(await disablePushNotifications());

  /** The system asks once or twice at most; after that only its settings help. */
  const offerSettings = () =>
    offerSystemSettings(t, {
      title: t('settings.alertEnablePushTitle'),
      onAccept: () => {
        // Set only when the offer is accepted, so that an ordinary return to the application
        // doesn't turn push on.
        isAllowing.current = true;
      },
    });
  const finishAllowing = useEffectEvent(async () => {
    if (!isAllowing.current) return;
    // Cleared before the first await, so a second return can't start the same work again.
    isAllowing.current = false;
    // Calls the enabling directly and not turnOn, so a failure here brings no new offer or alert.
    if (await isPushSystemPermissionGranted()) await change(true, enablePushNotifications);
  });
  useEffect(() => onReturn(() => void finishAllowing()), []);

  return {
    isOn: wanted ?? isOn === true,
    isBusy: wanted !== null,
    choose(next: boolean) {
      if (next) return void change(true, turnOn);
      showAlert(t('settings.alertDisablePushTitle'), undefined, [
        { text: t('common.cancel'), style: 'cancel' },
        {
          text: t('settings.alertDisablePushConfirm'),
          style: 'destructive',
          onPress: () => void change(false, turnOff),
        },
      ]);
    },
  };
}
