import { startBackend } from '../../backend/server';
import type { RunningBackend } from '../../backend/server';
import { storage } from '@/core/storage';
import { getDeviceId } from '@/core/identity';
import { apiService } from './apiService';
import { api } from './transport';

/** Starts the development backend and points the application's client at it. Tests only. */
export async function connectTestBackend(): Promise<RunningBackend> {
  const backend = await startBackend();
  api.origins.primary = backend.url;
  api.origins.fallback = backend.fallbackUrl;
  api.stickyBaseURL = null;
  return backend;
}

export async function signInAsGuest() {
  return apiService.registerAppUser(await getDeviceId(), 'android', 'Pixel 9', '1.2.10');
}

/** An owner's session, with the role stored as the session layer would. */
export async function signInAsOwner(email = 'owner@corvath.example') {
  await apiService.authEmailStart(email);
  const answer = await apiService.authEmailVerify(email, '424242');
  if (!answer.success) throw new Error(answer.error);
  await storage.setUserRole(answer.data.role);
  return answer.data;
}
