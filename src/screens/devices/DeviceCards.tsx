/*
 * Lists the account's devices as two titled groups of rows, and opens the managing screen of a
 * pressed one. Whether a device is this phone and what its tunnel does feed both the sorting and
 * the status text, so a row's place agrees with what it says.
 */
import { useNavigation } from '@react-navigation/native';
import type { Device } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { CRGroup } from '@/ui/CRGroup';
import { triggerHaptic } from '@/ui/haptics';
import { deviceStatus, isDeviceOnline } from './deviceActivity';
import { groupAndSortDevices } from './deviceGroups';
import { DeviceListRow } from './DeviceListRow';
import { isThisDevice } from './thisDevice';
import type { useTunnelOfThisDevice } from './useTunnelOfThisDevice';

interface DeviceCardsProps {
  devices: Device[];
  installationId: string | null;
  tunnel: ReturnType<typeof useTunnelOfThisDevice>;
}

/** First the devices that run this application, then those that use the subscription link in another. */
export function DeviceCards({ devices, installationId, tunnel }: DeviceCardsProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const isThis = (device: Device) => isThisDevice(device, installationId);
  // Adds to the shared tunnel state whether it belongs to the given device, since that state
  // describes this phone alone.
  const placeOf = (device: Device) => ({ ...tunnel, isThisDevice: isThis(device) });
  const groups = groupAndSortDevices(devices, isThis, (device) => isDeviceOnline(device, placeOf(device)));

  const open = (device: Device) => {
    triggerHaptic('selection');
    navigation.navigate('DeviceManage', {
      device,
      ownerLabel: device.modelName || device.name,
      isCurrentDevice: isThis(device),
    });
  };
  // A group without members draws nothing, so no title stands over an empty card.
  const card = (title: string, members: Device[]) =>
    members.length > 0 ? (
      <CRGroup title={title}>
        {members.map((device, index) => {
          // Computed on every render from the same inputs as the sorting above.
          const { online, text } = deviceStatus(device, placeOf(device), t);
          return (
            <DeviceListRow
              key={device.id}
              device={device}
              isCurrent={isThis(device)}
              online={online}
              statusText={text}
              last={index === members.length - 1}
              onPress={open}
            />
          );
        })}
      </CRGroup>
    ) : null;

  return (
    <>
      {card(t('devices.groupApp'), groups.app)}
      {card(t('devices.groupSubscription'), groups.subscription)}
    </>
  );
}
