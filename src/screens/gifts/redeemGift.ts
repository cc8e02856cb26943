import { apiService } from '@/api/apiService';
import type { ApiFailure } from '@/api/result';
import { parseRecord } from '@/tools/jsonRecord';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { parseValidDate } from '@/tools/dates';

const KEY = APP_STORAGE_KEYS.giftRedemption;

/** Refusals that say nothing about an earlier request, whose answer may have got lost. */
const TO_BE_REPEATED = [401, 408, 425, 429];

/** What a redemption began with. It is kept until its outcome is known, and goes with the account. */
interface Attempt {
  code: string;
  days: number;
  /** When the access ended before the first request went out. */
  endBefore: number;
  /** What the account had paid for by then; null when that could not be read. */
  paidBefore?: string[] | null;
}

/**
 * The number of days that were added, or the refusal. An answer may get lost after the backend has acted, and every
 * repeated request is then refused: whether the access lasts longer than before, without a purchase, tells how it went.
 */
export async function redeemGift(code: string, days: number): Promise<number | ApiFailure> {
  const isSameSession = storage.sameSession();
  const attempt = (await readAttempt(code)) ?? (await begin(code, days));
  if (!attempt || !isSameSession()) return { success: false };
  await storage.setString(KEY, JSON.stringify(attempt)).catch(() => undefined);
  if (!isSameSession()) return settled({ success: false });

  const answer = await apiService.redeemGift(code);
  if (answer.success) return settled(answer.data.daysAdded);
  const { httpStatus = 500 } = answer;
  const isRefusal = httpStatus < 500 && !TO_BE_REPEATED.includes(httpStatus);
  if (isRefusal && answer.errorCode !== 'gift_already_redeemed') return settled(answer);
  const added = await daysAddedBy(attempt);
  if (added) return settled(added);
  return isRefusal && added === 0 ? settled(answer) : answer;
}

/** The days that this account has got from the gift although no answer said so; 0 when it got none. */
export async function findRedeemed(code: string): Promise<number> {
  const attempt = await readAttempt(code);
  const added = attempt && (await daysAddedBy(attempt));
  return added ? settled(added) : 0;
}

async function begin(code: string, days: number): Promise<Attempt | null> {
  const [endBefore, paidBefore] = await Promise.all([readAccessEnd(), readPurchases()]);
  return endBefore === null ? null : { code, days, endBefore, paidBefore };
}

/** Null while nobody can tell. */
async function daysAddedBy({ days, endBefore, paidBefore }: Attempt): Promise<number | null> {
  const isSameSession = storage.sameSession();
  const [end, paid] = await Promise.all([readAccessEnd(), readPurchases()]);
  if (end === null || !isSameSession()) return null;
  if (end <= endBefore) return 0;
  if (!paid || !paidBefore) return null;
  return paid.some((id) => !paidBefore.includes(id)) ? 0 : days;
}

async function readPurchases(): Promise<string[] | null> {
  const { data } = await apiService.getPaymentHistory();
  return data?.filter(({ status, amount }) => status === 'succeeded' && amount).map(({ id }) => id) ?? null;
}

/** When the access ends, in milliseconds; 0 for access without an end, null when the account can't be read. */
async function readAccessEnd(): Promise<number | null> {
  const answer = await apiService.getMobileMe();
  return answer.success ? (parseValidDate(answer.data.subscription.expiresAt)?.getTime() ?? 0) : null;
}

async function readAttempt(code: string): Promise<Attempt | null> {
  const attempt = parseRecord(await storage.getString(KEY).catch(() => null));
  return attempt?.code === code ? (attempt as unknown as Attempt) : null;
}

async function settled<T>(outcome: T): Promise<T> {
  await storage.remove(KEY).catch(() => undefined);
  return outcome;
}
