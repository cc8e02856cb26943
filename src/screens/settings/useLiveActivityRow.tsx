import { useEffect, useState } from 'react';
import type { Translate } from '@/i18n/useTranslation';
import { showAlert } from '@/platform/alerts';
import { links } from '@/platform/links';
import type { CRRowProps } from '@/ui/CRRow';
import { CRSwitch } from '@/ui/CRSwitch';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { getLiveActivityStatus, setLiveActivityEnabled } from './liveActivity';

/** False where the system has no place for it. */
export function useLiveActivityRow(t: Translate): CRRowProps | false {
  const [isSupported, setSupported] = useState(false);
  const [isOn, setOn] = useState(false);
  const { busy, run } = useOneAtATime();
  useEffect(() => {
    void getLiveActivityStatus().then(({ supported, enabled }) => {
      setSupported(supported);
      setOn(enabled);
    });
  }, []);
  if (!isSupported) return false;

  const change = async (next: boolean) => {
    setOn(next);
    try {
      const { enabled, supported, systemAllowed } = await setLiveActivityEnabled(next);
      setOn(enabled);
      if (next && !(supported && systemAllowed)) offerSystemSettings(t);
    } catch {
      setOn(false);
    }
  };
  const label = t('settings.dynamicIsland');
  return {
    icon: 'panel-top',
    label,
    sub: t('settings.dynamicIslandSub'),
    right: (
      <CRSwitch
        value={isOn}
        onValueChange={busy ? undefined : (next) => void run(() => change(next))}
        accessibilityLabel={label}
      />
    ),
  };
}

function offerSystemSettings(t: Translate): void {
  showAlert(t('settings.dynamicIslandUnavailableTitle'), t('settings.dynamicIslandUnavailableBody'), [
    { text: t('common.cancel'), style: 'cancel' },
    { text: t('common.settings'), onPress: () => void links.openSettings().catch(() => undefined) },
  ]);
}
