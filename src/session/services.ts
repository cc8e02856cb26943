/*
 * Gathers the parts of the application that the session drives into one object, so that the
 * session receives them instead of importing them and a test can put doubles in their place. The
 * Pick types narrow the analytics, the catalogue and the tunnel to the methods the session may
 * use.
 */
import { apiService } from '@/api/apiService';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { setUser as setCrashUser } from '@/core/crashReporting';
import { analyticsService } from '@/telemetry/analyticsService';
import { scheduleSubscriptionRefresh } from '@/vpn/backgroundSubscription';
import {
  buildDeviceLimitInfo,
  checkDeviceSlot,
  onDeviceLimitReported,
  setDeviceSlotBlocked,
} from '@/vpn/deviceSlot';
import { comeBackTo, lookAtTunnel, readServersThroughTunnel } from '@/vpn/comeBack';
import { clearPresencePulse } from '@/vpn/presencePulse';
import { vpnMachine } from '@/vpn/vpnMachine';

let unregisterPush: (() => Promise<void>) | null = null;

/** Messaging, which stands above the session, removes this device's push registration with the account's token. */
export function setUnregisterPushOnLogout(task: () => Promise<void>): void {
  unregisterPush = task;
}

/** The long-lived parts of the application that the session drives. */
export const sessionServices = {
  api: apiService,
  analytics: analyticsService as Pick<typeof analyticsService, 'trackNow' | 'setUser' | 'setUserStatus'>,
  setCrashUser,
  catalogue: subscriptionCache as Pick<
    typeof subscriptionCache,
    'clearCache' | 'primeDiskCache' | 'refresh' | 'syncFromRemote'
  >,
  vpn: vpnMachine as Pick<typeof vpnMachine, 'disconnect' | 'getSnapshot'>,
  comeBackTo,
  lookAtTunnel,
  readServersThroughTunnel,
  clearPresencePulse,
  scheduleSubscriptionRefresh,
  // Looks the task up at the time of the call, so one that is registered later still counts;
  // before that the call resolves without doing anything.
  unregisterPushOnLogout: async () => unregisterPush?.(),
  deviceSlots: { buildDeviceLimitInfo, checkDeviceSlot, onDeviceLimitReported, setDeviceSlotBlocked },
};

/**
 * Derived from the object, so a service added there becomes a requirement for each double as well.
 */
export type SessionServices = typeof sessionServices;
