/*
 * Turns the blocker that the session hands to the screen into four separate groups of state and
 * actions: checking again, removing a device, paying for a slot and leaving. Requests go through
 * the blocker, while the hooks keep just what has to be drawn meanwhile, such as busy flags,
 * errors and the device being asked about. A successful check sets nothing here, because the
 * session answers by replacing or dropping the blocker.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { paymentIsSeen } from '@/commerce/paymentStatus';
import type { Device } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { onReturn } from '@/platform/appState/onReturn';
import type { DeviceLimitBlocker } from '@/session/types';
import { triggerHaptic } from '@/ui/haptics';
import { useOneAtATime } from '@/ui/useOneAtATime';

/** The ways out of a block that the session offers, as one screen takes them. */
export function useDeviceLimit(blocker: DeviceLimitBlocker, isOnline: boolean) {
  return {
    check: useSlotCheck(blocker, isOnline),
    removal: useRemoval(blocker),
    payment: usePaidSlot(blocker),
    leaving: useLeaving(blocker),
  };
}

function useSlotCheck(blocker: DeviceLimitBlocker, isOnline: boolean) {
  const { busy, run } = useOneAtATime();
  const start = () =>
    void run(async () => {
      // The session tells the outcome: by a new blocker, or by none.
      await blocker.refresh().catch(() => undefined);
    });
  // The effect event reads the latest isOnline and blocker, so the subscription below can be made
  // once and still act on current values.
  const comeBack = useEffectEvent(() => {
    if (isOnline) start();
  });
  useEffect(() => onReturn(comeBack), []);
  return { busy, start };
}

function useRemoval(blocker: DeviceLimitBlocker) {
  const { t } = useTranslation();
  const { busy, run } = useOneAtATime();
  const [device, setDevice] = useState<Device | null>(null);
  const [error, setError] = useState<string | null>(null);
  const ask = (next: Device | null) => {
    setError(null);
    setDevice(next);
  };

  // A rejected request takes the shape of a refusal without a text, so both end in one branch,
  // which shows the given error or else the translated one. The device stays set on failure, and
  // confirm can try it again.
  const remove = async ({ id }: Device) => {
    setError(null);
    const answer = await blocker.removeDevice(id).catch(() => ({ ok: false as const, error: null }));
    if (!answer.ok) return setError(answer.error || t('deviceLimit.removeError'));
    triggerHaptic('success');
    setDevice(null);
  };

  return {
    device,
    error,
    busy,
    ask(next: Device) {
      triggerHaptic('selection');
      ask(next);
    },
    // Ignored while a removal runs, so that a failure still has its device on screen.
    close: () => {
      if (!busy) ask(null);
    },
    confirm: () => {
      if (device) void run(() => remove(device));
    },
  };
}

function usePaidSlot(blocker: DeviceLimitBlocker) {
  const [notice, setNotice] = useState<'idle' | 'checking' | 'pending'>('idle');
  const [limitBefore, setLimitBefore] = useState(blocker.limit);
  // A changed limit means that the bought slot has come, even if another device was quicker to take it.
  const isThere = blocker.limit !== limitBefore;
  return {
    notice: notice === 'pending' && isThere ? 'idle' : notice,
    /** To be called when a purchase begins. */
    begin: () => setLimitBefore(blocker.limit),
    // A refresh that fails counts as still limited, which leads to 'pending'. If the limit was 3
    // at the start of the purchase and a later blocker says 4, the notice above turns to 'idle'
    // without another call.
    async onPaid() {
      setNotice('checking');
      const status = await blocker.refresh({ afterPayment: true }).catch(() => 'limit' as const);
      setNotice(status === 'limit' ? 'pending' : 'idle');
      void paymentIsSeen();
    },
  };
}

function useLeaving(blocker: DeviceLimitBlocker) {
  const { busy, run } = useOneAtATime();
  const [isAsking, setAsking] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const ask = (isOpen: boolean) => {
    setFailed(false);
    setAsking(isOpen);
  };
  return {
    isAsking,
    hasFailed,
    busy,
    ask: () => ask(true),
    close: () => ask(false),
    confirm: () =>
      void run(async () => {
        setFailed(false);
        await blocker.cancel().then(
          () => setAsking(false),
          () => setFailed(true),
        );
      }),
  };
}
