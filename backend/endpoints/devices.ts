/*
 * Lists an account's devices, gives them slots, takes their signs of life, and changes or removes
 * them. Listing, adding and reporting are open to any caller of the account, while removing,
 * renaming and disabling go through ownerOf. A device is known either by its record's id, as in
 * the addresses here, or by the id of the installation that sends the request. When no slot is
 * left, both ways of adding answer with the same refusal.
 */
import type { FastifyInstance } from 'fastify';
import {
  Backend,
  bodyOf,
  callerOf,
  installationIdOf,
  ok,
  ownerOf,
  param,
  queryOf,
  Refusal,
  text,
} from '../http';
import { deviceRecord } from '../records';
import { takeDeviceSlot, usedSlots } from '../accounts';
import { now } from '../plans';
import { Account, BackendState, Device, hex } from '../state';
import { deviceDetails } from './account';
import { extraDeviceOffer } from './extraDevice';

/** The account's devices and the slot that this installation takes among them. */
export function deviceEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.get('/devices/', async (request) => {
    const { account } = callerOf(state, request);
    // An id in the query goes first; an empty one falls back to the request's own.
    const installationId = queryOf(request).device_id || installationIdOf(request);
    return ok(account.devices.map((device) => deviceRecord(device, account, installationId)));
  });

  app.post('/devices/register_current/', async (request) => {
    const { account } = callerOf(state, request);
    const installationId = installationIdOf(request);
    // An installation that is known already gets its record back, so calling this again takes no
    // second slot.
    const device = takeDeviceSlot(state, account, installationId, deviceDetails(bodyOf(request)));
    if (!device) throw slotsFull(account, installationId);
    return ok(deviceRecord(device, account, installationId));
  });

  app.post('/devices/', async (request) => {
    const { account } = callerOf(state, request);
    // Without an installation id there is nothing to recognise the device by: each call takes
    // another slot.
    const device = takeDeviceSlot(state, account, null, deviceDetails(bodyOf(request)));
    if (!device) throw slotsFull(account);
    return ok(deviceRecord(device, account));
  });

  app.post('/devices/heartbeat/', async (request) => {
    const { account } = callerOf(state, request);
    const body = bodyOf(request);
    const device = account.devices.find((one) => one.clientDeviceId === installationIdOf(request));
    // An unknown installation gets the same empty answer and is not registered by it. A report
    // without a VPN state keeps the last one.
    if (device) {
      device.lastSeenAt = now();
      if (text(body, 'vpn_state')) device.vpnState = text(body, 'vpn_state');
    }
    return ok({});
  });

  app.post('/devices/pulse-token/', async (request) => {
    const { account } = callerOf(state, request);
    const registered = account.devices.some((one) => one.clientDeviceId === installationIdOf(request));
    // An unregistered installation is told so with a null token, not with an error.
    return ok({ registered, token: registered ? hex(48) : null, intervalSeconds: 60, ttlSeconds: 3600 });
  });

  app.delete('/devices/:id/', async (request) => {
    const { account } = ownerOf(state, request);
    const device = deviceOf(account, param(request, 'id'));
    removeDevice(state, account, device);
    return ok({});
  });

  app.patch('/devices/:id/update_name/', async (request) => {
    const { account } = ownerOf(state, request);
    const device = deviceOf(account, param(request, 'id'));
    const body = bodyOf(request);
    // Empty fields change nothing. The name goes to its own field, so that the next registration,
    // which brings the device's own name, does not overwrite it.
    if (text(body, 'name')) device.editableName = text(body, 'name');
    if (text(body, 'displayFormFactor')) device.displayFormFactor = text(body, 'displayFormFactor');
    return ok(deviceRecord(device, account));
  });

  app.patch('/devices/:id/disable/', async (request) => {
    const { account } = ownerOf(state, request);
    const device = deviceOf(account, param(request, 'id'));
    // The record stays and its slot is free at once. If the same installation registers again,
    // takeDeviceSlot makes it active again.
    device.isActive = false;
    return ok(deviceRecord(device, account));
  });
}

/** Removes a device and ends what runs on it. */
export function removeDevice(state: BackendState, account: Account, device: Device): void {
  // The list is replaced by a new array, so a reference to the old one taken earlier still holds
  // the device.
  account.devices = account.devices.filter((one) => one !== device);
  for (const session of [...state.sessions.values()]) {
    // Both conditions are needed: a session of another account on the same installation goes on.
    if (session.accountId === account.id && session.installationId === device.clientDeviceId) {
      state.sessions.delete(session.id);
    }
  }
}

/**
 * Returned, not thrown, so that the "throw" stands at the caller and TypeScript knows the device
 * is there afterwards. The data lists the devices and the offer of one more slot, so the client
 * needs no further request to show the ways out.
 */
export function slotsFull(account: Account, installationId?: string): Refusal {
  return new Refusal(409, 'device_limit_exceeded', 'Все места для устройств заняты', {
    data: {
      limit: account.plan.maxDevices,
      used: usedSlots(account),
      devices: account.devices.map((device) => deviceRecord(device, account, installationId)),
      extraDevice: extraDeviceOffer(account),
    },
  });
}

/**
 * Searches this account only, so the id of another account's device is as unknown as one that does
 * not exist.
 */
function deviceOf(account: Account, id: string): Device {
  const device = account.devices.find((one) => one.id === id);
  if (!device) throw new Refusal(404, 'device_not_found', 'Устройство не найдено');
  return device;
}
