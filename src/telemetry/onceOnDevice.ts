import { storage } from '@/core/storage';

/** True the first time on this installation; false also where the store can't tell or remember it. */
export async function isFirstTime(key: string): Promise<boolean> {
  try {
    if (await storage.getString(key)) return false;
    await storage.setString(key, 'true');
    return true;
  } catch {
    return false;
  }
}
