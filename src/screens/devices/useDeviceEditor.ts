/*
 * Holds the form in which a device gets a new name or type, and saves it. The form is compared
 * with the last device the service returned, which tells what has changed and what is sent. save
 * checks the input and lets send do the request; a refusal ends in refuse, which shows the reason
 * and yields false. After a success the service's answer becomes the new basis, listeners are told
 * and the device list is fetched anew.
 */
import { useEffect, useRef, useState } from 'react';
import { apiService } from '@/api/apiService';
import type { Device, FormFactor } from '@/core/records';
import { storage } from '@/core/storage';
import { useTranslation } from '@/i18n/useTranslation';
import { showAlert } from '@/platform/alerts';
import { DEVICES_QUERY_KEY, queryClient } from '@/queries/queryClient';
import { deviceRefusal } from '@/session/deviceRefusal';
import { createEmitter } from '@/tools/emitter';
import { triggerHaptic } from '@/ui/haptics';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { deviceDisplayIcon } from './deviceDisplay';

type ShownType = 'phone' | 'laptop' | 'tablet';

const saved = createEmitter<Device>();
/** The service has taken a new name or type for the device. */
export const onDeviceSaved = saved.subscribe;

/** The name and the type that a device is shown with, and what the user makes of them. */
export function useDeviceEditor(original: Device, canEdit: boolean) {
  const { t } = useTranslation();
  const { busy, run } = useOneAtATime();
  // Starts from original and afterwards follows the service's answers; a later change of the prop
  // is not taken up.
  const [device, setDevice] = useState(original);
  const [name, setName] = useState(nameOf(device));
  const [type, setType] = useState(typeOf(device));
  const [error, setError] = useState<string | null>(null);

  // Spaces around the name don't count as a change: "Phone " is still "Phone".
  const wanted = name.trim();
  const isRenamed = wanted !== nameOf(device);
  const isRetyped = type !== typeOf(device);

  const isLeft = useRef(false);
  useEffect(() => {
    // Set again on mounting, because React's Strict Mode runs the cleanup once and then the effect
    // a second time.
    isLeft.current = false;
    return () => {
      isLeft.current = true;
    };
  }, []);

  const refuse = (words: string) => {
    setError(words);
    // Whoever has left the page meanwhile would believe that the change was saved.
    if (isLeft.current)
      showAlert(t(isRenamed ? 'deviceManage.renameDevice' : 'deviceManage.deviceType'), words);
    return false;
  };
  /** Whether the device now is what the form says. */
  const send = async (): Promise<boolean> => {
    setError(null);
    // The form says laptop where the service says desktop. An unchanged type is sent as undefined,
    // like an unchanged name.
    const formFactor: FormFactor | undefined = isRetyped ? (type === 'laptop' ? 'desktop' : type) : undefined;
    const isSameSession = storage.sameSession();
    const answer = await apiService.updateDeviceName(device.id, isRenamed ? wanted : undefined, formFactor);
    // The account has changed during the request, so the answer is neither shown nor stored.
    if (!isSameSession()) return false;
    if (!answer.success) {
      const words = answer.unanswered ? t('deviceManage.networkErrorRetry') : deviceRefusal(answer);
      return refuse(words ?? t('deviceManage.renameFailed'));
    }
    // A successful answer doesn't prove that the type was taken, so the returned one is compared.
    if (formFactor && answer.data.displayFormFactor !== formFactor) {
      return refuse(t('deviceManage.typeSaveFailed'));
    }
    setDevice(answer.data);
    setName(nameOf(answer.data));
    setType(typeOf(answer.data));
    saved.emit(answer.data);
    // The change is already saved, so a failed refetch is not reported.
    queryClient.invalidateQueries({ queryKey: DEVICES_QUERY_KEY }).catch(() => undefined);
    triggerHaptic('selection');
    return true;
  };

  const save = async (): Promise<boolean> => {
    if (!canEdit) return false;
    if (!wanted) return refuse(t('deviceManage.enterDeviceName'));
    if (!isRenamed && !isRetyped) {
      triggerHaptic('selection');
      return false;
    }
    // Stays false unless send reports success, and carries its result out of the callback.
    let isSaved = false;
    await run(async () => {
      isSaved = await send().catch(() => refuse(t('deviceManage.networkErrorRetry')));
    });
    return isSaved;
  };

  return {
    device,
    name,
    type,
    error,
    busy,
    isRenamed,
    isChanged: isRenamed || isRetyped,
    save,
    changeName(text: string) {
      setName(text);
      setError(null);
    },
    chooseType(next: ShownType) {
      triggerHaptic('selection');
      setType(next);
    },
  };
}

/** The name that the owner gave, where the service tells it apart from the one that it shows. */
const nameOf = ({ editableName, name }: Device) => editableName ?? name ?? '';

/**
 * An icon other than tablet or laptop counts as a phone.
 */
function typeOf(device: Device): ShownType {
  const icon = deviceDisplayIcon(device);
  return icon === 'tablet' || icon === 'laptop' ? icon : 'phone';
}
