import type { Translate } from '@/i18n/useTranslation';
import type { CRRowProps } from '@/ui/CRRow';
import { apkUpdater, useApkUpdate } from '@/updates/apkUpdater';

/** Looks for a newer version, or shows the known one again; false where a store does that. */
export function useUpdateRow(t: Translate): CRRowProps | false {
  const { status, release } = useApkUpdate();
  if (!apkUpdater.isSupported) return false;
  const sub =
    status === 'checking'
      ? t('appUpdate.settingsChecking')
      : release
        ? t('appUpdate.settingsAvailable', { version: release.version })
        : // Before the first look and after a failed one nobody knows.
          status === 'up_to_date'
          ? t('appUpdate.settingsUpToDate')
          : undefined;
  const show = () => (release ? apkUpdater.reopen() : void apkUpdater.check({ force: true }));
  return { icon: 'download', label: t('appUpdate.settingsTitle'), sub, onPress: show };
}
