/*
 * Shows the account's devices next to the subscription's limit, with ways to add a device or buy
 * another slot where the role allows it. The outer component only picks a key; the inner one joins
 * the device list, the subscription and the purchase hook. One deduplicated list feeds the count,
 * the limit check, the sheet and the cards, so they agree. A payment, a closed sheet or a created
 * device sends control back to the list for an update, and a change of limit forces a refresh of
 * the subscription.
 */
import { useNavigation } from '@react-navigation/native';
import { useEffect, useEffectEvent, useState } from 'react';
import { paymentIsSeen } from '@/commerce/paymentStatus';
import { useNetworkStatus } from '@/core/reachability';
import { hasVpnSubscriptionAccess } from '@/core/subscription';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { isPlaceholderSubscription } from '@/session/placeholders';
import { useAuth } from '@/session/useAuth';
import { analyticsService } from '@/telemetry/analyticsService';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRRefreshControl } from '@/ui/CRRefreshControl';
import { CRTabScreen } from '@/ui/CRTabScreen';
import { CRText } from '@/ui/CRText';
import { triggerHaptic } from '@/ui/haptics';
import { LiveRegion } from '@/ui/LiveRegion';
import { LoadFailure } from '@/ui/LoadFailure';
import { Toast } from '@/ui/Toast';
import { Waiting } from '@/ui/Waiting';
import { AddDeviceSheet } from './AddDeviceSheet';
import { DeviceCards } from './DeviceCards';
import { dedupeDevices } from './deviceGroups';
import { ExtraDevicePurchaseAction } from './extraDevice/ExtraDevicePurchaseAction';
import { useExtraDevicePurchase } from './extraDevice/useExtraDevicePurchase';
import { MemberCard } from './MemberCard';
import { UsageCard } from './UsageCard';
import { useDeviceList } from './useDeviceList';

/**
 * Doubles as the text of the toast and as the mark by which its hide handler tells a payment from
 * a failed removal.
 */
const PAID = 'extraDevice.paid';

/** The devices that share the account's subscription. Nothing of one account or role reaches the next. */
export function DevicesScreen() {
  // A new key makes React discard the old component with its state. If user 7 goes from "7 guest"
  // to "7 child", an open sheet or a visible toast goes with the old key.
  const { user, userRole } = useAuth();
  return <DevicesOfAccount key={`${user?.id} ${userRole}`} />;
}

function DevicesOfAccount() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { permissions, refreshSubscription, ...auth } = useAuth();
  // A placeholder counts as no subscription, so its numbers never become a limit here.
  const subscription =
    auth.subscription && !isPlaceholderSubscription(auth.subscription) ? auth.subscription : null;
  const isOnline = useNetworkStatus();
  const [isAdding, setAdding] = useState(false);
  const [toast, setToast] = useState<{ type: 'success' | 'error'; textKey: TextKey } | null>(null);
  const { list, tunnel, installationId, isLoading, hasFailed, isRefreshing, ...loaded } = useDeviceList(
    isOnline,
    () => setToast({ type: 'error', textKey: 'deviceManage.deleteFailed' }),
  );

  // Duplicates go before anything is counted; otherwise one device could take two slots in the
  // checks below.
  const devices = dedupeDevices(loaded.devices);
  // A zero in maxDevices stands, because ?? falls through only on null or undefined. Null means
  // that the limit is unknown.
  const limit = subscription?.maxDevices ?? subscription?.devicesLimit ?? null;
  // With a limit of 5, four devices give false and five give true. An unknown limit never counts
  // as reached.
  const limitReached = limit !== null && devices.length >= limit;
  const hasAccess = hasVpnSubscriptionAccess(subscription);
  const { canInvite } = permissions;
  // An open sheet keeps the purchase enabled even without access, as long as the role may invite
  // and the phone is online.
  const extraDevice = useExtraDevicePurchase({
    enabled: canInvite && isOnline && (hasAccess || isAdding),
    // The sheet is open for one more device.
    slots: { used: devices.length, limit, joining: isAdding ? 1 : 0 },
    source: 'devices',
    // The sheet closes before the toast appears. Then both the subscription and the list are read
    // again, since the limit and the devices come from separate sources; a failed refresh is
    // swallowed and leaves the payment message standing.
    onPaid() {
      setAdding(false);
      setToast({ type: 'success', textKey: PAID });
      refreshSubscription({ force: true }).catch(() => undefined);
      list.update();
    },
  });
  // Being an effect event, it reads the current limit without making the limit a trigger; only a
  // new offer runs it. With a limit of 5, an offer that says 6 forces a refresh, while one that
  // says 5 does nothing.
  const followLimit = useEffectEvent((total: number | null) => {
    if (total === null || limit === null || total === limit) return;
    refreshSubscription({ force: true }).catch(() => undefined);
  });
  // Another device of the account may have bought a slot: whoever reads the old number buys one more.
  useEffect(() => followLimit(extraDevice.offer?.devicesTotal ?? null), [extraDevice.offer]);
  // A reached limit doesn't stop the sheet from opening: it is reported here and passed on as
  // limitReached.
  const add = () => {
    triggerHaptic('selection');
    analyticsService.trackNow('add_device_tapped', { source: 'devices', limit_reached: limitReached });
    setAdding(true);
  };

  // Devices already loaded win over the loading and failure states, so a failed reload leaves the
  // cards in place. While the list is empty and still loading or failed, the usage card gets
  // undefined instead of a zero that nobody has confirmed.
  return (
    <CRTabScreen
      title={t('devices.title')}
      keyboardAware
      refreshControl={<CRRefreshControl refreshing={isRefreshing} onRefresh={list.refresh} />}
      overlay={
        <>
          {canInvite ? (
            <AddDeviceSheet
              visible={isAdding}
              onClose={() => {
                setAdding(false);
                // The other phone may have used the code meanwhile.
                list.update();
              }}
              devices={devices}
              limitReached={limitReached}
              maxDevices={limit}
              hasAccess={hasAccess}
              isOnline={isOnline}
              onChangePlan={() => navigation.navigate('Plans')}
              onDeviceCreated={list.update}
              extraDevice={extraDevice}
            />
          ) : null}
          {toast ? (
            <Toast
              type={toast.type}
              message={t(toast.textKey)}
              onHide={() => {
                // The handler still holds the toast it was rendered with, so the comparison below
                // works after the state is cleared. Only the payment toast reports the payment as
                // seen.
                setToast(null);
                if (toast.textKey === PAID) void paymentIsSeen();
              }}
            />
          ) : null}
        </>
      }
    >
      {isOnline ? null : <Note text={t('common.offlineMode')} />}
      {canInvite ? (
        <CRButton icon="plus" title={t('devices.addDevice')} disabled={!isOnline} onPress={add} />
      ) : null}
      <UsageCard
        used={devices.length === 0 && (isLoading || hasFailed) ? undefined : devices.length}
        limit={limit}
      >
        {canInvite && !isAdding ? (
          <ExtraDevicePurchaseAction purchase={extraDevice} kind="soft" disabled={!isOnline} />
        ) : null}
      </UsageCard>
      {devices.length > 0 ? (
        <DeviceCards devices={devices} installationId={installationId} tunnel={tunnel} />
      ) : isLoading ? (
        <CRCard>
          <Waiting text={t('devices.loading')} />
        </CRCard>
      ) : hasFailed ? (
        <LoadFailure text={t('devices.loadFailed')} disabled={!isOnline} onRetry={list.retry} />
      ) : (
        <Note text={t('devices.empty')} />
      )}
      {canInvite ? null : <MemberCard isOnline={isOnline} />}
    </CRTabScreen>
  );
}

/**
 * The live region lets a screen reader announce the text when it changes.
 */
function Note({ text }: { text: string }) {
  return (
    <CRCard>
      <LiveRegion>
        <CRText>{text}</CRText>
      </LiveRegion>
    </CRCard>
  );
}
