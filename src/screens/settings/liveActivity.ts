import { APP_STORAGE_KEYS, storage } from '@/core/storage';

/** The connection on the lock screen. Only Apple's systems show such a thing. */
export interface LiveActivityStatus {
  enabled: boolean;
  /** Allowed in the system's settings. */
  systemAllowed: boolean;
  supported: boolean;
}

export async function getLiveActivityStatus(): Promise<LiveActivityStatus> {
  return { enabled: false, systemAllowed: false, supported: false };
}

export async function setLiveActivityEnabled(_on: boolean): Promise<LiveActivityStatus> {
  await storage.setString(APP_STORAGE_KEYS.liveActivityEnabled, 'false');
  return getLiveActivityStatus();
}
