/*
 * Checks how a device takes its slot and what becomes of a refusal, with the calls to the backend
 * replaced by spies. By default the registration succeeds without an id, while the device list and
 * the offer of an extra slot fail, so each test sets just the answer it is about. Faked timers let
 * answers arrive after the time limit without real waiting.
 */
import { apiService } from '@/api/apiService';
import type { ApiResult } from '@/api/result';
import type { JsonRecord } from '@/tools/jsonRecord';
import { delay } from '@/tools/withTimeout';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import {
  buildDeviceLimitInfo,
  checkDeviceSlot,
  onDeviceLimitReported,
  reportDeviceLimit,
} from './deviceSlot';

const owner = { role: 'owner', isGuest: false, hasVpnAccess: true, fallbackLimit: 5 } as const;
const offline = { success: false, error: 'offline' } as const;
let register: jest.SpyInstance<Promise<ApiResult<JsonRecord | null>>>;
let getDevices: jest.SpyInstance;

beforeEach(() => {
  jest.useFakeTimers();
  register = jest.spyOn(apiService, 'registerCurrentDevice').mockResolvedValue({ success: true, data: null });
  getDevices = jest.spyOn(apiService, 'getDevices').mockResolvedValue(offline);
  jest.spyOn(apiService, 'getExtraDeviceOffer').mockResolvedValue(offline);
});
afterEach(() => {
  jest.restoreAllMocks();
  jest.useRealTimers();
});

// The network is off in all four cases, so the first three also show that the account is checked
// before the connection. The second lacks access as well, yet its role is what gets reported.
it.each([
  ['guest', { isGuest: true }],
  ['not_owner', { role: 'child' as const, hasVpnAccess: false }],
  ['no_access', { hasVpnAccess: false }],
  ['offline', {}],
])('skips with "%s" without a request', async (reason, input) => {
  simulated.setNetwork('none');
  expect(await checkDeviceSlot({ ...owner, ...input })).toEqual({ status: 'skipped', reason });
  expect(register).not.toHaveBeenCalled();
});

it('keeps the id under which the backend knows the device', async () => {
  expect(await checkDeviceSlot(owner)).toEqual({ status: 'ok', deviceId: null });
  expect(await storage.getCurrentDeviceId()).toBeNull();

  // The backend's number is stored and returned as text.
  register.mockResolvedValue({ success: true, data: { id: 42 } });
  expect(await checkDeviceSlot(owner)).toEqual({ status: 'ok', deviceId: '42' });
  expect(await storage.getCurrentDeviceId()).toBe('42');
  expect(await storage.getActiveDeviceId()).toBe('42');
});

it('stores nothing of an answer that comes too late or for another session', async () => {
  // The answer takes 13 seconds and the default limit is 12, so the check gives up first and the
  // id that arrives later is dropped.
  register.mockImplementation(() => delay(13_000).then(() => ({ success: true, data: { id: 42 } })));
  const late = checkDeviceSlot(owner);
  await jest.advanceTimersByTimeAsync(12_000);
  expect(await late).toEqual({ status: 'error', error: null });

  const foreign = checkDeviceSlot({ ...owner, timeoutMs: 20_000 });
  // Lets the check get past its question about the network and note the session. If the session
  // changed earlier, the check would note the new one and accept the answer.
  await jest.advanceTimersByTimeAsync(0);
  storage.invalidateSession();
  await jest.advanceTimersByTimeAsync(13_000);
  expect(await foreign).toEqual({ status: 'error', error: null });
  expect(await storage.getCurrentDeviceId()).toBeNull();
});

it('tells a full account from other refusals', async () => {
  register.mockResolvedValue({ success: false, error: 'Try later', errorCode: 'busy' });
  expect(await checkDeviceSlot(owner)).toEqual({ status: 'error', error: 'Try later' });

  const errorData = { limit: '3', used: '', devices: [] };
  register.mockResolvedValue({ success: false, errorCode: 'device_limit_exceeded', errorData });
  expect(await checkDeviceSlot(owner)).toEqual({
    status: 'limit',
    info: { limit: 3, used: 0, devices: [], extraDevice: null },
  });
  // A list that comes with the refusal is taken as it is, even when empty.
  expect(getDevices).not.toHaveBeenCalled();
});

it('completes what the refusal leaves out', async () => {
  getDevices.mockResolvedValue({ success: true, data: [{ id: '1' }, { id: '2' }] });
  // Nothing states a limit here, so it falls back to the number used, which is the two devices
  // fetched.
  expect(await buildDeviceLimitInfo(['odd'], null)).toMatchObject({ limit: 2, used: 2 });
  // A stated 4 wins over the two devices listed, and the limit comes from the fallback.
  expect(await buildDeviceLimitInfo({ used: 4 }, 5)).toMatchObject({ limit: 5, used: 4 });
  const offer = { available: true, devices_total: '6' };
  // The offer's total of 6 goes before the fallback of 5.
  expect(await buildDeviceLimitInfo({ extra_device: offer }, 5)).toMatchObject({
    limit: 6,
    extraDevice: { available: true, devicesTotal: 6 },
  });
});

it('reports a limit to everybody, whatever one of them makes of it', () => {
  const heard = jest.fn();
  // The listener that throws is registered first, so the second hears the report only if the error
  // is caught. Once both are removed, the report of limit 2 reaches nobody.
  const removers = [
    onDeviceLimitReported(() => {
      throw new Error('no screen');
    }),
    onDeviceLimitReported(heard),
  ];
  reportDeviceLimit({ limit: 1 });
  for (const remove of removers) remove();
  reportDeviceLimit({ limit: 2 });
  expect(heard.mock.calls).toEqual([[{ limit: 1 }]]);
});
