/*
 * Covers the installation id with its plain copies, the device name, and the nonce of an invite
 * claim, on a simulated keychain, store and native module. The tests change shared objects such as
 * deviceInfo and the native module, so those are put back afterwards.
 */
import { NativeModules } from 'react-native';
import { deviceInfo } from '@/platform/deviceInfo';
import { simulated } from '@/platform/testing';
import { APPLICATION_ID } from './constants';
import { getDeviceId, getDeviceName, getInviteClaimNonce, getSecureInstallationId } from './identity';

const { entries } = simulated.keyValue;
const MIRRORS = ['@corvath:installation_id', '@corvath:device_id'];
const inKeychain = () => simulated.secret(`${APPLICATION_ID}.installation_id`);

describe('the installation id', () => {
  test('is made once and kept in three places', async () => {
    // Without the shared run, both calls would find nothing stored and each would make an id of
    // its own.
    const [id, same] = await Promise.all([getDeviceId(), getDeviceId()]);
    expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
    expect(same).toBe(id);
    expect([inKeychain(), ...MIRRORS.map((key) => entries.get(key))]).toEqual([id, id, id]);
    expect(await getDeviceId()).toBe(id);
  });

  test('comes back from a plain copy into a keychain that forgot it', async () => {
    // Only the second copy is filled, so the search has to pass the first. What it finds is then
    // written to the keychain and to both copies.
    entries.set('@corvath:device_id', 'kept');
    expect(await getSecureInstallationId()).toBe('kept');
    expect(inKeychain()).toBe('kept');
    expect(entries.get('@corvath:installation_id')).toBe('kept');
  });

  test('outlives a keychain that refuses everything', async () => {
    const { failNext } = simulated.keychain.controls;
    // Reads and writes are both refused, so the second call can get the same id only from the
    // plain copies.
    for (let times = 0; times < 3; times++) {
      failNext('getGenericPassword');
      failNext('setGenericPassword');
    }
    const id = await getDeviceId();
    expect(await getDeviceId()).toBe(id);
  });
});

describe('the device name', () => {
  const original = { ...deviceInfo };
  afterEach(() => {
    Object.assign(deviceInfo, original);
  });

  // A native name wins over brand and model. The TV mark is left out where the name already says
  // Google TV, and the brand is not repeated: "xiaomi 15" starts with "Xiaomi" once case is
  // ignored, so it becomes "Xiaomi 15".
  test.each([
    ['Pixel 9', {}, 'Pixel 9'],
    ['BRAVIA', { isTV: true }, 'BRAVIA (Android TV)'],
    ['Sony Google TV', { isTV: true }, 'Sony Google TV'],
    ['', { brand: 'google', model: 'Pixel 9' }, 'Google Pixel 9'],
    ['', { brand: 'Xiaomi', model: 'xiaomi 15' }, 'Xiaomi 15'],
    ['', { brand: '', manufacturer: 'sony', model: 'X1', isTV: true }, 'Sony X1 (Android TV)'],
    ['', { brand: '', manufacturer: '', model: 'X1' }, 'X1'],
    ['', { model: '' }, 'Android'],
    [null, { model: '', isTV: true }, 'Android TV'],
  ])('native %j over %j is %s', async (native, info, expected) => {
    // The row comes last, so that it can turn isTV on again.
    Object.assign(deviceInfo, { isTV: false }, info);
    jest.spyOn(NativeModules.VPNModule, 'getDeviceModel').mockImplementation(async () => {
      if (native === null) throw new Error('no model');
      return native;
    });
    expect(await getDeviceName()).toBe(expected);
    jest.restoreAllMocks();
  });
});

describe('the nonce of an invite claim', () => {
  const module = NativeModules.VPNModule;
  const { generateSecureNonce } = module;
  afterEach(() => {
    module.generateSecureNonce = generateSecureNonce;
  });

  test('stays the same for one code and installation', async () => {
    // The three run one after another: the first stores its nonce, the second finds it, and the
    // third replaces the record with its own.
    const [first, again, other] = await Promise.all([
      getInviteClaimNonce('123456', 'id'),
      getInviteClaimNonce('123456', 'id'),
      getInviteClaimNonce('654321', 'id'),
    ]);
    expect(first).toMatch(/^[0-9a-f]{64}$/);
    expect(again).toBe(first);
    expect(other).not.toBe(first);
    // Only one claim is kept, so the code in between has displaced this one and a new nonce is
    // made.
    expect(await getInviteClaimNonce('123456', 'id')).not.toBe(first);
  });

  test('is made anew over a record that doesn’t parse', async () => {
    // The password is JSON that breaks off; it counts as no record instead of failing the claim.
    simulated.keychain.entries.set(
      `${APPLICATION_ID}.invite-claim`,
      JSON.stringify({ username: 'x', password: '{"code":' }),
    );
    expect(await getInviteClaimNonce('1', 'id')).toHaveLength(64);
  });

  test('fails in words for the user, and the next request works', async () => {
    module.generateSecureNonce = undefined;
    await expect(getInviteClaimNonce('1', 'id')).rejects.toThrow(
      'Обновите приложение для безопасного принятия приглашения',
    );
    // Not 64 hex digits, so it is refused before anything is stored.
    module.generateSecureNonce = async () => 'short';
    const refused = getInviteClaimNonce('1', 'id');
    await expect(refused).rejects.toThrow('Не удалось подготовить безопасное приглашение');
    module.generateSecureNonce = generateSecureNonce;
    // A rejected claim must not block those queued after it.
    expect(await getInviteClaimNonce('1', 'id')).toHaveLength(64);
  });
});
