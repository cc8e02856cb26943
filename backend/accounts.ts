/*
 * Makes accounts, renews free plans whose traffic period is over, and hands out device slots, all
 * in the state passed in. A new account has no devices; takeDeviceSlot adds them one by one and
 * answers null instead of throwing, so its callers decide what a full account means. The number of
 * used slots is counted from the device list whenever it is needed, and so cannot drift from it.
 */
import { randomUUID } from 'node:crypto';
import { freePlan, now, trialPlan } from './plans';
import { hex, newId } from './state';
import type { Account, BackendState, Device } from './state';

export function createAccount(state: BackendState, name: string): Account {
  const account: Account = {
    id: newId(state),
    name,
    email: null,
    telegramId: null,
    social: [],
    checkoutEmail: null,
    createdAt: now(),
    plan: state.control.newGuest === 'trial' ? trialPlan() : freePlan(),
    devices: [],
    deletion: null,
    messaging: {
      pushTokens: [],
      pushEnabled: true,
      preferences: {},
      tickets: [],
      streakDays: [],
      finished: [],
    },
  };
  state.accounts.set(account.id, account);
  return account;
}

/** The free tier gets its traffic anew with each period. */
export function renewFreeTraffic(state: BackendState): void {
  for (const account of state.accounts.values()) {
    const { status, trafficResetAt } = account.plan;
    // A null reset time leaves the plan alone. The whole plan is replaced, not just a counter, so
    // nothing of the old period stays.
    if (status === 'free' && trafficResetAt && Date.parse(trafficResetAt) <= Date.now()) {
      account.plan = freePlan();
    }
  }
}

export interface DeviceDetails {
  name?: string;
  type?: string;
  platform?: string;
  modelName?: string;
  formFactor?: string;
}

/** The account's record of this installation, made when there is none; null when every slot is taken. */
export function takeDeviceSlot(
  state: BackendState,
  account: Account,
  installationId: string | null,
  details: DeviceDetails,
): Device | null {
  // Without an installation id nothing matches, so such a call makes a new record each time.
  const known = installationId && account.devices.find((one) => one.clientDeviceId === installationId);
  if (known) {
    known.lastSeenAt = now();
    // A name that the user gave outranks the one that the device reports.
    known.name = known.editableName ?? details.name ?? known.name;
    known.isActive = true;
    return known;
  }
  // With a limit of 3 and three active devices a fourth gets null.
  if (usedSlots(account) >= account.plan.maxDevices) return null;
  const device: Device = {
    id: newId(state),
    clientDeviceId: installationId,
    uuid: randomUUID(),
    linkToken: hex(32),
    name: details.name ?? 'Device',
    editableName: null,
    type: details.type ?? 'other',
    platform: details.platform ?? details.type ?? 'other',
    modelName: details.modelName ?? null,
    formFactor: details.formFactor ?? null,
    displayFormFactor: null,
    isActive: true,
    createdAt: now(),
    lastSeenAt: now(),
    vpnState: null,
    revision: hex(64),
  };
  account.devices.push(device);
  return device;
}

/**
 * A disabled device keeps its record but takes no slot.
 */
export function usedSlots(account: Account): number {
  return account.devices.filter((device) => device.isActive).length;
}
