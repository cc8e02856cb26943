/*
 * Removes several storage entries at once; one failed removal rejects it.
 */
import { storage } from '@/core/storage';

export async function removeEach(keys: readonly string[]): Promise<void> {
  await Promise.all(keys.map((key) => storage.remove(key)));
}
