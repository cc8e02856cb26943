import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { apiService } from '@/api/apiService';
import type { Streak } from '@/api/endpoints/telemetry';
import type { ApiResult } from '@/api/result';
import { parseRecord } from '@/tools/jsonRecord';
import { storage } from '@/core/storage';
import { syncWidgetSnapshot } from '@/vpn/widget';

/** The widget reads the same entry. */
const STREAK_KEY = APP_STORAGE_KEYS.streak;

export const NO_STREAK: Streak = {
  current: 0,
  best: 0,
  lastUsedDate: null,
  state: 'broken',
  protectedSince: null,
};

export function loadStreak(): Promise<Streak> {
  return keep(apiService.getStreak());
}

/** Tells the backend that the VPN is on today. Fails when it didn't take that, or the day would be lost. */
export async function pingStreak(): Promise<Streak> {
  const answer = await apiService.pingStreak();
  if (!answer.success) throw new Error(answer.error);
  return keep(Promise.resolve(answer));
}

/** What the backend answered, or else what it said last. */
async function keep(call: Promise<ApiResult<Streak>>): Promise<Streak> {
  const answer = await call;
  if (answer.success) await storage.setString(STREAK_KEY, JSON.stringify(answer.data));
  const streak = answer.success ? answer.data : ((await readStoredStreak()) ?? NO_STREAK);
  void syncWidgetSnapshot({ streakDays: streak.current });
  return streak;
}

export async function readStoredStreak(): Promise<Streak | null> {
  const stored = parseRecord(await storage.getString(STREAK_KEY).catch(() => null));
  return stored ? { ...NO_STREAK, ...(stored as Partial<Streak>) } : null;
}

export interface WeekDay {
  isMarked: boolean;
  isToday: boolean;
}

/** Monday to Sunday. Without the backend's own week, as many days as the streak has are marked from Monday. */
export function weekOf({ week, current }: Streak, today = new Date()): WeekDay[] {
  const todayIndex = (today.getDay() + 6) % 7;
  return Array.from({ length: 7 }, (_, index) => ({
    isMarked: week?.length === 7 ? week[index] === true : index < current,
    isToday: index === todayIndex,
  }));
}
