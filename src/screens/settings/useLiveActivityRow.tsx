/*
 * Offers the row with the live activity switch, or false until the status says that it is
 * supported. A press shows at once, then gives way to the state that the setter reports, and an
 * error shows off.
 */
import { useEffect, useState } from 'react';
import type { Translate } from '@/i18n/useTranslation';
import type { CRRowProps } from '@/ui/CRRow';
import { CRSwitch } from '@/ui/CRSwitch';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { offerSystemSettings } from '@/screens/shared/offerSystemSettings';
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
  // Must stay below the hooks, because React needs the same hooks to run at every render.
  if (!isSupported) return false;

  const change = async (next: boolean) => {
    setOn(next);
    try {
      const { enabled, supported, systemAllowed } = await setLiveActivityEnabled(next);
      setOn(enabled);
      // Only turning on leads to the offer of the system's settings; someone who turns it off
      // needs no permission.
      if (next && !(supported && systemAllowed)) {
        offerSystemSettings(t, {
          title: t('settings.dynamicIslandUnavailableTitle'),
          text: t('settings.dynamicIslandUnavailableBody'),
        });
      }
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
