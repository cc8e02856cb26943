/*
 * Checks how a connect gets its device registration and its server URI, with three service calls
 * mocked and the storage used directly. A known server lets the connect go on without an answer
 * about the device, while a refusal stops it. Each URI is named after its source, so the returned
 * text shows which one was used. The second group starts with a stored device id, which keeps
 * registration out of the way.
 */
import { apiService } from '@/api/apiService';
import { getDeviceId } from '@/core/identity';
import type { Device, Location } from '@/core/records';
import { storage } from '@/core/storage';
import { i18n } from '@/i18n/i18n';
import { simulated } from '@/platform/testing';
import { DefaultConfigFetcher, registerThroughTunnel } from './configFetcher';
import { onDeviceLimitReported } from './deviceSlot';

const berlin: Location = {
  id: 'berlin',
  name: 'Berlin',
  country: 'Germany',
  countryCode: 'DE',
  city: 'Berlin',
  isAvailable: true,
  isLte: false,
};
/**
 * The host tells the sources apart: uri('kept') points to kept.example, uri('backend') to
 * backend.example.
 */
const uri = (host: string) => `vless://11111111-1111-4111-8111-111111111111@${host}.example:443?type=tcp`;
const device = (fields: Partial<Device>) => ({ id: '7', clientDeviceId: null, ...fields }) as Device;

const fetcher = new DefaultConfigFetcher();
const fetch = (location: Location | null = berlin, signal = new AbortController().signal) =>
  fetcher.fetch(location, signal);

const getDevices = jest.spyOn(apiService, 'getDevices');
const registerCurrentDevice = jest.spyOn(apiService, 'registerCurrentDevice');
const getVlessConfig = jest.spyOn(apiService, 'getVlessConfig');

beforeEach(() => {
  // Besides the recorded calls, a reset drops the answers that the previous test has set; the
  // defaults then describe an account without devices.
  getDevices.mockReset().mockResolvedValue({ success: true, data: [] });
  registerCurrentDevice.mockReset().mockResolvedValue({ success: true, data: { id: 42 } });
  getVlessConfig.mockReset().mockResolvedValue({ success: true, data: uri('backend') });
});

describe('the device', () => {
  it('is registered once and then known by its backend id', async () => {
    expect(await fetch()).toBe(uri('backend'));
    expect(await storage.getActiveDeviceId()).toBe('42');
    expect(getVlessConfig).toHaveBeenCalledWith('42', 'berlin', expect.anything());
    // Without a location there is no stored URI to look for, so the backend is asked with
    // undefined. The stored '42' differs from the installation id, which ends registration early.
    await fetch(null);
    expect(registerCurrentDevice).toHaveBeenCalledTimes(1);
    expect(getVlessConfig).toHaveBeenLastCalledWith('42', undefined, expect.anything());
  });

  it('needs no answer for a server that it knows, and registers through the tunnel', async () => {
    await storage.setVlessUriById({ berlin: uri('known') });
    // Neither a status nor an error code: this counts as no answer. The 503 below counts the same
    // although it has both, because the status decides where there is one.
    getDevices.mockResolvedValue({ success: false, error: 'timeout of 15000ms exceeded' });
    expect(await fetch()).toBe(uri('known'));
    getDevices.mockResolvedValue({
      success: false,
      error: 'down',
      errorCode: 'unavailable',
      httpStatus: 503,
    });
    expect(await fetch()).toBe(uri('known'));
    expect(await storage.getCurrentDeviceId()).not.toBe('42');
    // Forgets the calls but keeps the 503 answer, so the first attempt through the tunnel fails
    // and stays due. The second falls within the same minute and asks nothing.
    getDevices.mockClear();
    await registerThroughTunnel();
    await registerThroughTunnel();
    expect(getDevices).toHaveBeenCalledTimes(1);
    getDevices.mockResolvedValue({ success: true, data: [] });
    // Moves the clock past the 60-second period, so that the registration still due may be tried
    // again.
    const now = jest.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
    await registerThroughTunnel();
    expect(await storage.getCurrentDeviceId()).toBe('42');
    now.mockRestore();

    // With '42' still stored, the device list would not be asked for and the 403 never seen.
    await storage.clearAll();
    await storage.setVlessUriById({ berlin: uri('known') });
    getDevices.mockResolvedValue({ success: false, error: 'no', httpStatus: 403 });
    await expect(fetch()).rejects.toMatchObject({ code: 'CONFIG_FETCH_FAILED' });
  });

  // The copy kept per location is looked up after the map, and counts as a known server just the
  // same.
  it('needs none either for a server that only an earlier connect has kept', async () => {
    await storage.setVlessConfigForLocation('berlin', uri('kept'));
    getDevices.mockResolvedValue({ success: false, error: 'timeout of 15000ms exceeded' });
    expect(await fetch()).toBe(uri('kept'));
  });

  // Device 1 comes first and carries the mark, yet device 2 wins: the whole list is searched for
  // the installation id before the mark is considered.
  it('is recognised by its installation id before the current mark', async () => {
    const clientDeviceId = await getDeviceId();
    getDevices.mockResolvedValue({
      success: true,
      data: [device({ id: '1', isCurrent: true }), device({ id: '2', clientDeviceId })],
    });
    await fetch();
    expect(await storage.getCurrentDeviceId()).toBe('2');
    expect(registerCurrentDevice).not.toHaveBeenCalled();
  });

  // Only an owner's limit is reported to the listeners. For a child the code is the general one,
  // but the title stays, since the text follows from the service's error code and not from the
  // role.
  it.each([
    ['owner', 'DEVICE_LIMIT', 1],
    ['child', 'CONFIG_FETCH_FAILED', 0],
  ])('that finds no slot: as %s %s', async (role, code, reports) => {
    const reported = jest.fn();
    const unsubscribe = onDeviceLimitReported(reported);
    await storage.setUserRole(role);
    registerCurrentDevice.mockResolvedValue({
      success: false,
      error: 'No free slot',
      errorCode: 'device_limit_exceeded',
      errorData: { limit: 5 },
    });
    await expect(fetch()).rejects.toMatchObject({
      code,
      message: i18n.t('deviceLimit.title'),
      retryable: false,
    });
    expect(reported).toHaveBeenCalledTimes(reports);
    unsubscribe();
  });

  it('stops the connect when the device list fails, but not while offline', async () => {
    // No answer either, but without a known server the registration is awaited directly and its
    // error reaches the caller. Offline, registration returns before it asks for the list, and the
    // mapped URI is enough.
    getDevices.mockResolvedValue({ success: false, error: 'Down' });
    await expect(fetch()).rejects.toMatchObject({ code: 'CONFIG_FETCH_FAILED', retryable: true });
    simulated.setNetwork('none');
    await storage.setVlessUriById({ berlin: uri('mapped') });
    expect(await fetch()).toBe(uri('mapped'));
  });
});

describe('the server URI', () => {
  beforeEach(async () => {
    await getDeviceId();
    // An id other than the installation's own counts as registered, so these tests reach the URI
    // without asking for the device list.
    await storage.setCurrentDeviceId('7');
  });

  it('comes from the nearest source that has one', async () => {
    expect(await fetch()).toBe(uri('backend'));
    // The backend's URI comes back although the backend now fails: the first fetch has kept a copy
    // for the location. The map goes before that copy, so one backend call serves all three
    // fetches.
    getVlessConfig.mockResolvedValue({ success: false, error: 'Down' });
    expect(await fetch()).toBe(uri('backend'));

    await storage.setVlessUriById({ berlin: uri('mapped') });
    expect(await fetch()).toBe(uri('mapped'));
    expect(getVlessConfig).toHaveBeenCalledTimes(1);
    expect(getDevices).not.toHaveBeenCalled();
  });

  it('is found in the stored subscription, whose map is then kept', async () => {
    const line = `${uri('subscribed')}#Berlin`;
    await storage.setVlessSubscriptionDecoded(line);
    const { parseLocationsFromSubscription } = jest.requireActual('@/servers/subscriptionLink');
    // The id is taken from the parser, because the fetcher looks the location up among the ids
    // that the same parser gives.
    const [location] = parseLocationsFromSubscription(line).locations;
    expect(await fetch(location)).toBe(line);
    // The map is stored without the fetch waiting for it, so it can be read only after another
    // turn of the event loop.
    await new Promise(setImmediate);
    expect(await storage.getVlessUriById()).toEqual({ [location.id]: line });
  });

  it('is refused when it is broken, and then not kept', async () => {
    getVlessConfig.mockResolvedValue({ success: true, data: 'vless://broken' });
    await expect(fetch()).rejects.toMatchObject({
      code: 'UNSUPPORTED_PROTOCOL',
      message: expect.stringContaining('(Berlin)'),
      retryable: false,
    });
    // Had the broken URI been kept, this fetch would find it before the backend's repaired one and
    // fail again.
    getVlessConfig.mockResolvedValue({ success: true, data: uri('repaired') });
    expect(await fetch()).toBe(uri('repaired'));

    // Well formed, but with a transport that the engine doesn't support: this passes the shape
    // check and fails the second one, whose message starts with the location's name.
    await storage.setVlessUriById({ berlin: uri('h').replace('tcp', 'httpupgrade') });
    await expect(fetch()).rejects.toThrow(/^«Berlin»: /);
  });

  it('is none after an abort or when nobody has one', async () => {
    const abort = new AbortController();
    abort.abort();
    expect(await fetch(berlin, abort.signal)).toBeNull();
    // A successful answer without data gives null instead of an error, as the abort does.
    getVlessConfig.mockResolvedValue({ success: true, data: undefined });
    expect(await fetch()).toBeNull();
  });
});
