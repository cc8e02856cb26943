/*
 * Finds the device to show and hands it to DevicePage. A record in the route's params is used
 * directly; a bare id is looked up in the service's list or, failing that, in the cached one. An
 * id that leads nowhere and a change of session while the page is open both go back to the list of
 * devices.
 */
import { useNavigation, useRoute, type RouteProp } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { apiService } from '@/api/apiService';
import { getDeviceId } from '@/core/identity';
import { loadCachedDevices } from '@/core/offlineSession';
import { fetchIsOnline } from '@/core/reachability';
import type { Device } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { navigateMainTab } from '@/navigation/navigate';
import type { RouteParams } from '@/navigation/routes';
import { useSessionEpoch } from '@/session/useForSession';
import { CRScreen } from '@/ui/CRScreen';
import { CRTopBar } from '@/ui/CRTopBar';
import { Waiting } from '@/ui/Waiting';
import { DevicePage } from './DevicePage';
import { filterRemovedDevices } from './removedDevices';
import { isThisDevice } from './thisDevice';

/** One device of the account. A row of the list brings its record along; a message knows only the id. */
export function DeviceManageScreen() {
  const { device, deviceId, ...shown } = useRoute<RouteProp<RouteParams, 'DeviceManage'>>().params ?? {};
  const epoch = useSessionEpoch();
  // Set once and never changed: the session epoch of the first render.
  const [openedIn] = useState(epoch);
  const isOver = epoch !== openedIn;
  useEffect(() => {
    // The device belongs to the account that was signed in when the page opened.
    if (isOver) navigateMainTab('Devices');
  }, [isOver]);

  // Covers the render before the effect navigates away, so the earlier account's device isn't
  // drawn under the new session.
  if (isOver) return <Loading />;
  // The key gives another device a fresh page, so an edit begun on one can't carry over to the
  // next.
  if (device) return <DevicePage key={device.id} device={device} {...shown} />;
  return <DeviceById key={deviceId} id={deviceId ?? ''} />;
}

function DeviceById({ id }: { id: string }) {
  const [found, setFound] = useState<{ device: Device; isCurrentDevice: boolean } | null>(null);
  useEffect(() => {
    // Cleared on leaving or on a new id. Without it, a late failed lookup would pull the user to
    // the list from wherever they had gone.
    let isWanted = true;
    findDevice(id)
      .catch(() => null)
      .then((answer) => {
        if (!isWanted) return;
        if (answer) setFound(answer);
        else navigateMainTab('Devices');
      });
    return () => {
      isWanted = false;
    };
  }, [id]);
  if (!found) return <Loading />;
  const { device } = found;
  return <DevicePage {...found} ownerLabel={device.modelName || device.name} />;
}

/** Without an answer of the service, the list that this device had last must do. */
async function findDevice(id: string) {
  if (!id) return null;
  const answer = (await fetchIsOnline()) ? await apiService.getDevices() : null;
  // Devices being removed are filtered out of both sources, so a message can't reopen one.
  const devices = filterRemovedDevices(answer?.success ? answer.data : await loadCachedDevices());
  const device = devices.find((one) => one.id === id || one.clientDeviceId === id);
  // A failure here costs just the recognition by installation id, not the whole lookup.
  const installationId = await getDeviceId().catch(() => null);
  return device ? { device, isCurrentDevice: isThisDevice(device, installationId) } : null;
}

function Loading() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  return (
    <CRScreen>
      <CRTopBar title={t('deviceManage.title')} onBack={() => navigation.goBack()} />
      <Waiting text={t('devices.loading')} />
    </CRScreen>
  );
}
