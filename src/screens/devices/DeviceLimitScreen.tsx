/*
 * Decides what stands in place of the tabs: a waiting view while the slot is being checked or,
 * once the session holds a blocker, a page of ways out of the device limit. The blocker supplies
 * the devices and the numbers, and useDeviceLimit turns it and the network state into the check,
 * removal, payment and logout state. The buttons, the removal sheet and the logout dialog all work
 * from that one result, so a removal under way also locks logging out. Buying goes through a
 * separate hook, tied to the payment state by a wrapper around its buy function and by onPaid.
 */
import { useNavigation } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { getDeviceId } from '@/core/identity';
import { useNetworkStatus } from '@/core/reachability';
import type { Device } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { useStorePaymentPolicy } from '@/queries/useStorePaymentPolicy';
import type { DeviceLimitBlocker } from '@/session/types';
import { useAuth } from '@/session/useAuth';
import { useSessionEnd } from '@/session/useSessionEnd';
import { AccountActionDialog } from '@/ui/AccountActionDialog';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRGroup } from '@/ui/CRGroup';
import { CRRefreshControl } from '@/ui/CRRefreshControl';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { Waiting } from '@/ui/Waiting';
import { deviceKind } from './deviceDisplay';
import { LimitDeviceRow } from './LimitDeviceRow';
import { ExtraDevicePurchaseAction } from './extraDevice/ExtraDevicePurchaseAction';
import { useExtraDevicePurchase } from './extraDevice/useExtraDevicePurchase';
import { LimitHead } from './LimitHead';
import { LimitRemovalSheet } from './LimitRemovalSheet';
import { isThisDevice } from './thisDevice';
import { useDeviceLimit } from './useDeviceLimit';

/** In place of the tabs while this phone holds no slot of the account's subscription, or while that is checked. */
export function DeviceLimitScreen() {
  const { t } = useTranslation();
  const { deviceLimitBlocker, deviceSlotChecking } = useAuth();
  // The blocker goes before the checking flag, so a repeated check that leaves the blocker in
  // place doesn't replace the page with the waiting view or throw away its state.
  if (deviceLimitBlocker) return <Block blocker={deviceLimitBlocker} />;
  // With neither a blocker nor a check the screen stays blank.
  return (
    <CRScreen scroll={false} contentStyle={styles.checking}>
      {deviceSlotChecking ? <Waiting text={t('deviceLimit.checking')} /> : null}
    </CRScreen>
  );
}

/**
 * Split from the screen so that these hooks run only while there is a blocker, and none of them
 * has to cope with its absence.
 */
function Block({ blocker }: { blocker: DeviceLimitBlocker }) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { inkSoft } = useRedesignTokens();
  const { canUseYooKassa } = useStorePaymentPolicy();
  const isOnline = useNetworkStatus();
  const tunnel = useSessionEnd();
  const { check, removal, payment, leaving } = useDeviceLimit(blocker, isOnline);
  const installationId = useInstallationId();
  // Until the installation id has been read this compares with null, so the answer for a device
  // can change after the first render, and joining and count with it.
  const isThis = (device: Device) => isThisDevice(device, installationId);
  const { devices, limit, used } = blocker;
  // This phone needs a slot as well, unless it is in the list.
  const joining = devices.some(isThis) ? 0 : 1;
  // How many slots are short, and never less than one. With limit 3, used 5 and this phone in the
  // list, 5 + 0 - 3 gives 2; with limit 3, used 3 and this phone not listed, 3 + 1 - 3 gives 1.
  // Numbers that already fit, such as limit 3, used 2 and joining 1, give 0 and are raised to 1,
  // because the blocker still stands.
  const count = Math.max(1, used + joining - limit);
  // Starts from the offer that came with the blocker and gets the same three numbers that count is
  // worked out from, so the purchase and the headline speak of the same shortage.
  const purchase = useExtraDevicePurchase({
    enabled: true,
    initialOffer: blocker.extraDevice,
    slots: { used, limit, joining },
    source: 'device_limit',
    // The callback returns nothing, so the purchase hook can't wait for what onPaid starts.
    onPaid: () => void payment.onPaid(),
  });
  // Marks the payment as begun before the purchase itself starts, then passes the purchase's own
  // result through. It has the type of the function it replaces, because it is laid over
  // purchase.buy in the props below; calling purchase.buy directly would skip the mark.
  const buy: typeof purchase.buy = (options) => {
    payment.begin();
    return purchase.buy(options);
  };
  // A removal and a logout exclude each other and lock the rows, the purchase, the plan button and
  // the retry. A running check isn't counted, so the rows stay usable during it.
  const isBusy = removal.busy || leaving.busy;

  // Builds one titled group, or nothing when no device is of that kind, so that no heading stands
  // alone. The last row is found among the group's own members, not in the whole list, because the
  // divider has to end with each group.
  const group = (kind: Device['kind'], title: string) => {
    const members = devices.filter((device) => deviceKind(device) === kind);
    if (members.length === 0) return null;
    return (
      <CRGroup title={title}>
        {members.map((device, index) => (
          <LimitDeviceRow
            key={device.id}
            device={device}
            isThisPhone={isThis(device)}
            last={index === members.length - 1}
            disabled={isBusy}
            onRemove={removal.ask}
          />
        ))}
      </CRGroup>
    );
  };

  // The purchase area also stays while the offer is loading or has failed, and its button is
  // locked as long as the payment notice is anything but idle, which keeps a second purchase from
  // starting meanwhile. The plans are asked for enough devices to cover the shortage: limit 3 and
  // count 2 ask for at least 5. The sheet and the dialog sit outside the scrolling screen and are
  // driven by the removal and logout state.
  return (
    <>
      <CRScreen
        keyboardAware
        contentStyle={styles.page}
        refreshControl={<CRRefreshControl refreshing={check.busy} onRefresh={check.start} />}
      >
        <LimitHead limit={limit} used={used} count={count} notice={payment.notice} />
        {/* A tunnel from before the block can't be stopped anywhere else. */}
        {tunnel.isTunnelUp ? (
          <CRButton
            kind="soft"
            title={t('recovery.disconnect')}
            loading={tunnel.isStopping}
            onPress={tunnel.stop}
          />
        ) : null}
        {purchase.canBuy || purchase.loadingOffer || purchase.offerFailed ? (
          <View style={styles.purchase}>
            <ExtraDevicePurchaseAction
              purchase={{ ...purchase, buy }}
              disabled={!isOnline || isBusy || payment.notice !== 'idle'}
            />
            {purchase.canBuy ? <CRText style={styles.centred}>{t('extraDevice.hint')}</CRText> : null}
          </View>
        ) : null}
        {devices.length === 0 ? (
          <CRCard padding={14}>
            <CRText>{t('deviceLimit.emptyList')}</CRText>
          </CRCard>
        ) : (
          <>
            {group('app', t('devices.groupApp'))}
            {group('subscription', t('devices.groupSubscription'))}
          </>
        )}
        {canUseYooKassa ? (
          <CRButton
            kind="soft"
            title={t('common.choosePlan')}
            disabled={!isOnline || isBusy}
            onPress={() =>
              navigation.navigate('Plans', { context: 'device_limit', minDevices: limit + count })
            }
          />
        ) : null}
        <CRButton
          kind="soft"
          size="md"
          icon="refresh-cw"
          title={t('deviceLimit.retry')}
          loading={check.busy}
          disabled={!isOnline || isBusy}
          onPress={check.start}
        />
        <Pressable
          role="button"
          aria-label={t('deviceLimit.logout')}
          aria-busy={leaving.busy}
          disabled={isBusy}
          onPress={leaving.ask}
          style={({ pressed }) => [styles.logout, pressed && styles.pressed]}
        >
          {leaving.busy ? (
            <ActivityIndicator size="small" color={inkSoft} />
          ) : (
            <CRText style={styles.link}>{t('deviceLimit.logout')}</CRText>
          )}
        </Pressable>
        <CRButton
          kind="ghost"
          title={t('accountDeletion.title')}
          onPress={() => navigation.navigate('AccountDeletion')}
        />
      </CRScreen>
      <LimitRemovalSheet
        device={removal.device}
        busy={removal.busy}
        error={removal.error}
        onClose={removal.close}
        onConfirm={removal.confirm}
      />
      <AccountActionDialog
        visible={leaving.isAsking}
        title={t('deviceLimit.logoutConfirmTitle')}
        message={t('deviceLimit.logoutConfirmBody')}
        action={t('deviceLimit.logoutConfirmAction')}
        busy={leaving.busy}
        error={leaving.hasFailed ? t('common.tryLater') : null}
        onClose={leaving.close}
        onConfirm={leaving.confirm}
      />
    </>
  );
}

/**
 * Null on the first render and for good if the id can't be read; otherwise the id arrives a moment
 * later and draws the page again.
 */
function useInstallationId(): string | null {
  const [id, setId] = useState<string | null>(null);
  useEffect(() => {
    // Without the id, only the service's mark tells which device this is.
    getDeviceId().then(setId, () => undefined);
  }, []);
  return id;
}

/**
 * The logout row's minimum height keeps the page from jumping when the spinner takes the place of
 * the label.
 */
const styles = StyleSheet.create({
  checking: { justifyContent: 'center' },
  page: { width: '100%', maxWidth: 560, alignSelf: 'center' },
  centred: { textAlign: 'center' },
  purchase: { gap: 8 },
  logout: { minHeight: 44, alignItems: 'center', justifyContent: 'center' },
  link: { fontSize: 15, textDecorationLine: 'underline' },
  pressed: { opacity: 0.6 },
});
