import { readFlag } from '@/core/flags';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';

export interface SupportTexts {
  isByGuest: boolean;
  accountId: string | null;
  texts: [key: string, value: string][];
}

/** What was typed to the support desk, and what may not have arrived there; null where nobody is signed in. */
export async function readSupportTexts(): Promise<SupportTexts | null> {
  const isByGuest = await readFlag(APP_STORAGE_KEYS.guestMode);
  const accountId = await storage.getAccountId();
  if (!isByGuest && accountId === null) return null;
  const keys = [APP_STORAGE_KEYS.supportDraft, APP_STORAGE_KEYS.supportSent];
  const values = await Promise.all(keys.map(storage.getString));
  const texts = keys.flatMap((key, index): SupportTexts['texts'] =>
    values[index] ? [[key, values[index]]] : [],
  );
  return { isByGuest, accountId, texts };
}
