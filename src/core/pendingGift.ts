import { APP_STORAGE_KEYS, storage } from './storage';

/** A gift code waits until it is redeemed, so that it outlives a sign-in on the way, and a restart. */
export async function keepGiftCode(code: string, { isForAccount }: { isForAccount: boolean }): Promise<void> {
  const owner = isForAccount ? (await storage.getUserData())?.id : undefined;
  await storage.setString(APP_STORAGE_KEYS.pendingGiftOwner, String(owner ?? ''));
  await storage.setString(APP_STORAGE_KEYS.pendingGiftCode, code);
}

/** The code that waits for the account that is signed in, or for anybody. */
export async function readPendingGiftCode(): Promise<string | null> {
  const [code, owner, user] = await Promise.all([
    storage.getString(APP_STORAGE_KEYS.pendingGiftCode),
    storage.getString(APP_STORAGE_KEYS.pendingGiftOwner),
    storage.getUserData(),
  ]);
  return !owner || owner === String(user?.id) ? code : null;
}
