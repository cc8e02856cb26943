import { APP_STORAGE_KEYS } from './storageKeys';
import { deviceInfo } from '@/platform/deviceInfo';
import { keychain } from '@/platform/keychain';
import { keyValueStore } from '@/platform/keyValueStore';
import { randomUUID } from '@/platform/random';
import { VPNNativeModule } from '@/platform/vpnModule';
import { createSecureValueStore, keychainService, readSecret } from './secureStore';
import { createSerialChain } from '@/tools/serialChain';
import { singleFlight } from '@/tools/singleFlight';

const SERVICE = keychainService('installation_id');
/** Plain copies of the installation id, for a keychain that forgets. The second may hold the backend's id instead. */
const MIRRORS = [APP_STORAGE_KEYS.installationId, APP_STORAGE_KEYS.deviceId] as const;

/**
 * The installation id: made on first use and kept until the application's data is gone. It is also the
 * guest's credential, so it must be unguessable.
 */
export const getDeviceId = singleFlight(async (): Promise<string> => {
  const stored = await getSecureInstallationId();
  if (stored) return stored;
  const id = randomUUID();
  // An id that can't be kept still serves this call.
  await setSecureInstallationId(id).catch(() => undefined);
  return id;
});

export async function getSecureInstallationId(): Promise<string | null> {
  const secret = await readSecret(SERVICE).catch(() => null);
  if (secret) return secret;
  for (const mirror of MIRRORS) {
    const id = await keyValueStore.getItem(mirror);
    if (id) {
      await setSecureInstallationId(id);
      return id;
    }
  }
  return null;
}

export async function setSecureInstallationId(id: string): Promise<void> {
  // The mirrors carry the id until the keychain takes it again.
  await keychain.setGenericPassword('corvath_install', id, { service: SERVICE }).catch(() => undefined);
  await keyValueStore.multiSet(MIRRORS.map((mirror) => [mirror, id]));
}

export async function clearSecureInstallationId(): Promise<void> {
  await keychain.resetGenericPassword({ service: SERVICE }).catch(() => undefined);
  await keyValueStore.multiRemove(MIRRORS);
}

export async function getDeviceName(): Promise<string> {
  const native = await readNativeModel();
  if (native) return markTV(native);
  const brand = deviceInfo.brand || deviceInfo.manufacturer;
  const { model } = deviceInfo;
  if (!model) return deviceInfo.isTV ? 'Android TV' : 'Android';
  if (!brand) return markTV(model);
  const isBranded = model.toLowerCase().startsWith(brand.toLowerCase());
  return markTV(isBranded ? capitalize(model) : `${capitalize(brand)} ${model}`);
}

export const getDeviceType = (): 'android' => 'android';
/** TV sets included: the backend counts them among the phones. */
export const getFormFactor = (): 'phone' => 'phone';
export const isRunningOnMac = (): boolean => false;

interface InviteClaimRecord {
  code: string;
  deviceId: string;
  nonce: string;
}

const NONCE = /^[0-9a-f]{64}$/;
const inviteClaim = createSecureValueStore(keychainService('invite-claim'));
const oneClaimAtATime = createSerialChain();

/** A repeated claim of the same code sends the same nonce, so that the backend recognises it. */
export function getInviteClaimNonce(code: string, deviceId: string): Promise<string> {
  return oneClaimAtATime(async () => {
    const stored = parseClaim(await inviteClaim.get());
    if (stored?.code === code && stored.deviceId === deviceId && NONCE.test(stored.nonce)) {
      return stored.nonce;
    }
    if (!VPNNativeModule?.generateSecureNonce) {
      throw new Error('Обновите приложение для безопасного принятия приглашения');
    }
    const nonce = await VPNNativeModule.generateSecureNonce();
    if (!NONCE.test(nonce)) throw new Error('Не удалось подготовить безопасное приглашение');
    const record: InviteClaimRecord = { code, deviceId, nonce };
    await inviteClaim.set(JSON.stringify(record));
    return nonce;
  });
}

function parseClaim(text: string | null): InviteClaimRecord | null {
  try {
    return text ? JSON.parse(text) : null;
  } catch {
    return null;
  }
}

async function readNativeModel(): Promise<string | null> {
  try {
    return (await VPNNativeModule?.getDeviceModel?.()) || null;
  } catch {
    return null;
  }
}

function markTV(name: string): string {
  return deviceInfo.isTV && !/\b(android|google) tv\b/i.test(name) ? `${name} (Android TV)` : name;
}

function capitalize(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}
