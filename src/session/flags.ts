import { storage } from '@/core/storage';

export async function readFlag(key: string): Promise<boolean> {
  return (await storage.getString(key)) === 'true';
}

export function writeFlag(key: string, on: boolean): Promise<void> {
  return storage.setString(key, on ? 'true' : 'false');
}

export async function removeEach(keys: readonly string[]): Promise<void> {
  await Promise.all(keys.map((key) => storage.remove(key)));
}
