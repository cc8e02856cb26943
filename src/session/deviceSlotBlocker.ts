import { mayBeRemoved } from '@/api/endpoints/devices';
import type { SessionRole } from '@/core/records';
import { isWithinLast } from '@/tools/dates';
import { resolveSubscriptionAccess } from '@/core/subscription';
import { delay } from '@/tools/withTimeout';
import { onReturn } from '@/platform/appState/onReturn';
import type { DeviceLimitInfo } from '@/vpn/deviceSlot';
import { deviceRefusal } from './deviceRefusal';
import type { Session } from './session';
import { onChange } from './state';
import type { DeviceLimitBlocker, SessionActions, SessionState, SlotCheckStatus } from './types';

const RECHECK_AFTER_MS = 120_000;
const PAYMENT_RETRIES = 3;
const PAYMENT_RETRY_MS = 2000;

interface SlotCheck {
  /** The user id of the account in which the device needs a slot. */
  key: string;
  role: SessionRole;
  isGuest: boolean;
  hasVpnAccess: boolean;
  fallbackLimit: number | null;
  /** The screens wait for the answer. */
  blocking: boolean;
}

type SlotAccount = Pick<SessionState, 'user' | 'subscription' | 'userRole' | 'isGuestMode'>;

export interface DeviceSlotBlocker extends Pick<SessionActions, 'ensureDeviceSlot'> {
  /** Starts the check that the screens of a new account wait for; false when that account needs no slot. */
  checkSlotAtSignIn(account: SlotAccount): boolean;
  runDeviceSlotCheck(check: SlotCheck): Promise<SlotCheckStatus>;
  /** Asks anew where the answer is still awaited: the service may be within reach only since the tunnel is up. */
  repeatSlotCheck(): void;
  forgetDeviceSlot(): void;
  watchDeviceSlot(): () => void;
}

export function deviceSlotBlocker(session: Session): DeviceSlotBlocker {
  const { services, store } = session;
  const { deviceSlots } = services;
  let running: { key: string; same: () => boolean; status: Promise<SlotCheckStatus> } | null = null;
  let lastOkAt = 0;

  async function check(request: SlotCheck, isCurrent: () => boolean): Promise<SlotCheckStatus> {
    const { key: _key, blocking: _blocking, ...input } = request;
    try {
      const result = await deviceSlots.checkDeviceSlot(input);
      if (!isCurrent()) return 'error';
      if (result.status === 'ok') {
        lastOkAt = Date.now();
        session.set({ deviceLimitBlocker: null });
      } else if (result.status === 'limit') {
        const { limit, used, devices, extraDevice } = result.info;
        services.analytics.trackNow(
          'device_limit_blocked',
          { limit, used, devices: devices.length, extra_available: extraDevice?.available ?? null },
          { status: 'failed', errorCode: 'DEVICE_LIMIT_EXCEEDED', severity: 'warning' },
        );
        session.set({ deviceLimitBlocker: blockerOf(result.info) });
      } else if (result.status === 'skipped' && result.reason !== 'offline') {
        session.set({ deviceLimitBlocker: null });
      }
      return result.status;
    } catch {
      return 'error';
    }
  }

  const blockerOf = (info: DeviceLimitInfo): DeviceLimitBlocker => ({
    ...info,
    removeDevice,
    refresh,
    cancel,
  });

  const refresh: DeviceLimitBlocker['refresh'] = async ({ afterPayment = false } = {}) => {
    let status = await session.ensureDeviceSlot();
    // A payment reaches the account a moment after the provider's page has closed.
    for (let retry = 0; afterPayment && status === 'limit' && retry < PAYMENT_RETRIES; retry++) {
      await delay(PAYMENT_RETRY_MS);
      status = await session.ensureDeviceSlot();
    }
    return status;
  };

  /** A check that began before a removal doesn't know of it. */
  const checkAnew = async () => {
    await running?.status;
    return refresh();
  };

  const removeDevice: DeviceLimitBlocker['removeDevice'] = async (id) => {
    const same = session.sameAccount();
    const listed = () => store.get().deviceLimitBlocker?.devices ?? [];
    const device = listed().find((candidate) => candidate.id === id);
    const noteRemoval = () =>
      services.analytics.trackNow('device_limit_device_removed', { kind: device?.kind ?? null });

    const answer = await services.api.deleteDevice(id, device?.clientDeviceId ?? null);
    if (answer.success) {
      noteRemoval();
      const blocker = store.get().deviceLimitBlocker;
      if (blocker && same()) {
        session.set({
          deviceLimitBlocker: {
            ...blocker,
            devices: blocker.devices.filter((candidate) => candidate.id !== id),
            used: Math.max(0, blocker.used - 1),
          },
        });
      }
      await checkAnew();
      return { ok: true };
    }
    if (!mayBeRemoved(answer)) return { ok: false, error: deviceRefusal(answer) };

    const status = await checkAnew();
    const isStillListed = listed().length === 0 || listed().some((candidate) => candidate.id === id);
    if (status !== 'ok' && (status !== 'limit' || isStillListed)) return { ok: false, error: null };
    noteRemoval();
    return { ok: true };
  };

  const cancel = async () => {
    services.analytics.trackNow('device_limit_logout');
    await session.logout();
    await session.startGuestTrial();
  };

  async function showReportedLimit(errorData: unknown): Promise<void> {
    const key = slotKey(store.get());
    if (!key) return;
    const info = await deviceSlots.buildDeviceLimitInfo(errorData, fallbackLimit(store.get()));
    if (slotKey(store.get()) === key) session.set({ deviceLimitBlocker: blockerOf(info) });
  }

  function followSlotKey(state: SessionState, before: SessionState): void {
    const key = slotKey(state);
    const previousKey = slotKey(before);
    if (key && key !== previousKey && key !== running?.key) {
      // The screens don't wait: the user may be reading there what has just brought the access back.
      void session.ensureDeviceSlot();
    } else if (!key && previousKey) {
      running = null;
      session.set({ deviceLimitBlocker: null, deviceSlotChecking: false });
    } else if (state.deviceLimitBlocker && fallbackLimit(state) !== fallbackLimit(before)) {
      // Another plan may have room for this device.
      void session.ensureDeviceSlot();
    }
  }

  async function checkSlotOf(account: SlotAccount, blocking: boolean): Promise<SlotCheckStatus> {
    const key = slotKeyOf(account);
    if (!key) return 'skipped';
    return session.runDeviceSlotCheck({
      key,
      role: account.userRole,
      isGuest: account.isGuestMode,
      hasVpnAccess: true,
      fallbackLimit: fallbackLimit(account),
      blocking,
    });
  }

  return {
    checkSlotAtSignIn(account) {
      void checkSlotOf(account, true);
      return slotKeyOf(account) !== null;
    },

    async ensureDeviceSlot({ blocking = false } = {}) {
      const state = store.get();
      return state.isAuthenticated ? checkSlotOf(state, blocking) : 'skipped';
    },

    runDeviceSlotCheck(request) {
      // Also for a request that only joins a running check: its screen waits as well.
      if (request.blocking) session.set({ deviceSlotChecking: true });
      if (running?.key === request.key && running.same()) return running.status;

      const same = session.sameAccount();
      const mine = { key: request.key, same, status: Promise.resolve<SlotCheckStatus>('error') };
      running = mine;
      mine.status = check(request, () => running === mine && same()).finally(() => {
        if (running !== mine) return;
        running = null;
        session.set({ deviceSlotChecking: false });
      });
      return mine.status;
    },

    repeatSlotCheck() {
      if (!running || services.vpn.getSnapshot().state !== 'connected') return;
      running = null;
      void session.ensureDeviceSlot({ blocking: store.get().deviceSlotChecking });
    },

    forgetDeviceSlot() {
      running = null;
    },

    watchDeviceSlot() {
      deviceSlots.setDeviceSlotBlocked(store.get().deviceLimitBlocker !== null);
      const stops = [
        onChange(store, (state, before) => {
          if (state.deviceLimitBlocker !== before.deviceLimitBlocker) {
            deviceSlots.setDeviceSlotBlocked(state.deviceLimitBlocker !== null);
          }
          followSlotKey(state, before);
        }),
        deviceSlots.onDeviceLimitReported((errorData) => {
          // The failed connect tells the user as well.
          showReportedLimit(errorData).catch(() => undefined);
        }),
        onReturn(() => {
          if (!slotKey(store.get())) return;
          const stale = !isWithinLast(RECHECK_AFTER_MS, lastOkAt);
          if (stale || store.get().deviceLimitBlocker) void session.ensureDeviceSlot();
        }),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}

function slotKey(state: SessionState): string | null {
  return state.isAuthenticated ? slotKeyOf(state) : null;
}

/** Only the owner of a subscription that allows connecting needs a slot. */
function slotKeyOf({ user, subscription, userRole, isGuestMode }: SlotAccount): string | null {
  if (isGuestMode || userRole !== 'owner' || !user?.id) return null;
  return resolveSubscriptionAccess(subscription).canConnect ? String(user.id) : null;
}

function fallbackLimit({ subscription }: SlotAccount): number | null {
  return subscription?.maxDevices ?? subscription?.devicesLimit ?? null;
}
