import { apiService } from '@/api/apiService';

const PERIOD_MS = 60_000;

/** Tells the backend now and every minute that this device is connected; the result tells that it no longer is. */
export function startActivityHeartbeat(onBeat: () => void): () => void {
  const tell = (...activity: Parameters<typeof apiService.touchCurrentDeviceActivity>) =>
    void apiService.touchCurrentDeviceActivity(...activity);
  tell('connected', { force: true });
  const timer = setInterval(() => {
    tell('connected');
    onBeat();
  }, PERIOD_MS);
  return () => {
    clearInterval(timer);
    tell('disconnected', { force: true });
  };
}
