/*
 * Shows a strip with a message and two buttons once the updater knows a release that hasn't been
 * dismissed, and nothing before that. The updater holds the state; presses call it, and the change
 * comes back through the hook. Its status picks the message and what each button does.
 */
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { formatNumber } from '@/i18n/formatting';
import { useTranslation, type Translate } from '@/i18n/useTranslation';
import { apkUpdater, useApkUpdate, type ApkUpdateState } from '@/updates/apkUpdater';
import { followUpdates } from '@/updates/followUpdates';
import { TvButton } from './TvButton';
import { TvPanel } from './TvPanel';
import { TvText } from './TvText';

/** Offers a newer version where no store does. */
export function TvUpdate() {
  const { t } = useTranslation();
  const update = useApkUpdate();
  // Runs once per mounting, with the function's return value as the cleanup. It has to stand above
  // the early return, since hooks must run in the same order on each render.
  useEffect(followUpdates, []);
  const { release, dismissed, status } = update;
  if (!release || dismissed) return null;
  const isDownloading = status === 'downloading';
  // Turns the first button from starting the update into opening the settings.
  const needsPermission = status === 'needs_permission';
  return (
    <TvPanel style={styles.panel}>
      <View style={styles.text}>
        <TvText live>{describe(update, release.version, t)}</TvText>
      </View>
      <TvButton
        title={t(needsPermission ? 'appUpdate.openSettings' : 'appUpdate.update')}
        unavailable={isDownloading || status === 'installing' || status === 'checking'}
        onPress={() => void (needsPermission ? apkUpdater.openPermissionSettings() : apkUpdater.start())}
      />
      <TvButton
        title={t(isDownloading ? 'appUpdate.cancel' : 'appUpdate.later')}
        unavailable={status === 'installing'}
        onPress={() => void (isDownloading ? apkUpdater.cancel() : apkUpdater.dismiss())}
      />
    </TvPanel>
  );
}

/**
 * States without a text of their own, such as checking, fall through to the offer with the
 * version.
 */
function describe({ status, received, total }: ApkUpdateState, version: string, t: Translate): string {
  switch (status) {
    case 'downloading':
      return t('appUpdate.progress', { received: megabytes(received), total: megabytes(total) });
    case 'needs_permission':
      return t('appUpdate.permissionBody');
    case 'error':
      return t('appUpdate.error');
    case 'installing':
      return t('appUpdate.installing');
    default:
      return t('appUpdate.title', { version });
  }
}

/**
 * Counts 1,048,576 bytes as one megabyte, so 5,242,880 bytes give 5.
 */
const megabytes = (bytes: number) => formatNumber(bytes / 1_048_576, 1, 1);

const styles = StyleSheet.create({
  panel: { flexDirection: 'row', alignItems: 'center', paddingVertical: 10 },
  text: { flex: 1 },
});
