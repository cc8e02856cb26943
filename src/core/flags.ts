import { keyValueStore } from '@/platform/keyValueStore';

/** Notes of the plain store that say yes or no. A missing one says no. */

export async function readFlag(key: string): Promise<boolean> {
  return (await keyValueStore.getItem(key)) === 'true';
}

export function writeFlag(key: string, on: boolean): Promise<void> {
  return keyValueStore.setItem(key, String(on));
}

/** True the first time on this installation; false also where the store can't tell or remember it. */
export async function isFirstTime(key: string): Promise<boolean> {
  try {
    if (await keyValueStore.getItem(key)) return false;
    await writeFlag(key, true);
    return true;
  } catch {
    return false;
  }
}
