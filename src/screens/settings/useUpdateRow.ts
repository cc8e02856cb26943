import { useState } from 'react';
import type { Translate } from '@/i18n/useTranslation';
import type { CRRowProps } from '@/ui/CRRow';
import { apkUpdater, useApkUpdate } from '@/updates/apkUpdater';

/** Looks for a newer version, or shows the known one again; false where a store does that. */
export function useUpdateRow(t: Translate): CRRowProps | false {
  const { status, release, errorCode } = useApkUpdate();
  const [wasPressed, setPressed] = useState(false);
  if (!apkUpdater.isSupported) return false;
  const sub =
    status === 'checking'
      ? t('appUpdate.settingsChecking')
      : release
        ? t('appUpdate.settingsAvailable', { version: release.version })
        : // The row says nothing before the first check, nor after one that failed without having been asked for.
          status === 'up_to_date'
          ? t('appUpdate.settingsUpToDate')
          : wasPressed && errorCode
            ? t('common.tryLater')
            : undefined;
  const show = () => {
    setPressed(true);
    if (release) apkUpdater.reopen();
    else void apkUpdater.check({ force: true });
  };
  return { icon: 'download', label: t('appUpdate.settingsTitle'), sub, onPress: show };
}
