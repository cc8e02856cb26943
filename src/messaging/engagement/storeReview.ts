import { apiService } from '@/api/apiService';
import { storage } from '@/core/storage';
import { storeReview } from '@/platform/storeReview';
import { parseValidDate } from '@/tools/dates';
import { asRecord, textOf } from '@/tools/jsonRecord';

/** Only `allow` counts; how often anybody is asked is the service's decision. */
export interface ReviewPermission {
  allow: boolean;
  reason: string;
  cooldownUntil: Date | null;
}

type ReviewOutcome = 'shown' | 'rated' | 'dismissed';

export function normalizePermission(data: unknown): ReviewPermission {
  const record = asRecord(data);
  if (!record) return { allow: false, reason: 'unavailable', cooldownUntil: null };
  return {
    allow: record.allow === true,
    reason: textOf(record.reason),
    cooldownUntil: parseValidDate(record.cooldown_until),
  };
}

export async function fetchReviewPermission(): Promise<ReviewPermission> {
  return normalizePermission((await apiService.getReviewPermission()).data);
}

export async function reportReviewOutcome(outcome: ReviewOutcome): Promise<boolean> {
  return (await apiService.postReviewOutcome(outcome)).success;
}

/**
 * Lets the store ask for a rating when the service agrees; true when it was asked to. `isFitting` is asked once
 * more when the answers are there, since the user has gone on meanwhile.
 */
export async function requestStoreReview(isFitting: () => boolean = () => true): Promise<boolean> {
  const isSameSession = storage.sameSession();
  const { allow } = await fetchReviewPermission();
  if (!allow || !(await storeReview.isAvailable().catch(() => false))) return false;
  if (!isSameSession() || !isFitting()) return false;
  await reportReviewOutcome('shown');
  const isRated = await storeReview.request().catch(() => false);
  await reportReviewOutcome(isRated ? 'rated' : 'dismissed');
  return true;
}
