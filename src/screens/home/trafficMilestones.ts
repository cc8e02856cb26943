import { trackTrafficMilestonePushEvent } from '@/api/pushEvents';
import { createSerialChain } from '@/tools/serialChain';
import { readFlag, writeFlag } from '@/core/flags';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { analyticsService } from '@/telemetry/analyticsService';

interface TrafficMilestone {
  isExhausted: boolean;
  /** When the traffic period ends; "current" for a period without an end. */
  resetText: string;
  usedRatio: number;
  remainingBytes: number;
}

/** Looks at one milestone after another: the next figures may come before the last report is stored. */
const inOrder = createSerialChain();

/** Reports that free traffic runs low or has run out, each once for a traffic period. Never fails. */
export async function reportTrafficMilestone(milestone: TrafficMilestone): Promise<void> {
  const { isExhausted, resetText, usedRatio, remainingBytes } = milestone;
  const isSameSession = storage.sameSession();
  const key = `${APP_STORAGE_KEYS.trafficMilestone}${isExhausted ? '100' : '80'}:${resetText}`;
  try {
    const isNew = await inOrder(async () => {
      if (await readFlag(key)) return false;
      await writeFlag(key, true);
      return true;
    });
    if (!isNew || !isSameSession()) return;
    const payload = { traffic_reset_at: resetText, used_ratio: usedRatio, remaining_bytes: remainingBytes };
    analyticsService.trackNow(isExhausted ? 'traffic_exhausted_seen' : 'traffic_milestone_80', payload);
    await trackTrafficMilestonePushEvent(isExhausted, payload);
  } catch {
    // A milestone that can't be stored is reported at the next start.
  }
}

/** Whether the user is still to be told that this period's traffic is used up; remembers that it was asked. */
export async function isTrafficLimitNews(resetText: string): Promise<boolean> {
  const marker = `traffic_limit:${resetText}`;
  let seen: string | null;
  try {
    seen = await storage.getString(APP_STORAGE_KEYS.trafficLimitInterstitialSeen);
  } catch {
    return true;
  }
  if (seen === marker) return false;
  // If this can't be stored, the user is told once more after a restart.
  await storage.setString(APP_STORAGE_KEYS.trafficLimitInterstitialSeen, marker).catch(() => undefined);
  return true;
}
