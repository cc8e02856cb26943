import { storage } from '@/core/storage';

/** True the first time on this installation. When that can't be told or kept, it isn't. */
export async function isFirstTime(key: string): Promise<boolean> {
  try {
    if (await storage.getString(key)) return false;
    await storage.setString(key, 'true');
    return true;
  } catch {
    return false;
  }
}
