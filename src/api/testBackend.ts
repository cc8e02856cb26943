import axios from 'axios';

import type { Fault } from '../../backend/remoteControl';
import { startBackend } from '../../backend/server';
import type { RunningBackend } from '../../backend/server';
import { turnSwitch } from '../../backend/switches';
import { getDeviceId } from '@/core/identity';
import { storage } from '@/core/storage';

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

/** The backend for all tests of a file, with what they do to it. */
export function backendForTests() {
  let running: RunningBackend;
  beforeAll(async () => {
    running = await connectTestBackend();
  });
  afterEach(() => {
    running.state.control.faults = [];
    running.state.requests.length = 0;
    api.stickyBaseURL = null;
  });
  afterAll(() => running.close());

  return {
    get state() {
      return running.state;
    },
    turn(name: string) {
      if (!turnSwitch(running.state, name)) throw new Error(`No switch "${name}"`);
    },
    failNext: (fault: Fault) => void running.state.control.faults.push(fault),
    /** The work of the next request is done, but its answer waits until the result is called. */
    holdNextAnswer(fault: Fault): () => void {
      let release = () => {};
      const answerAfter = new Promise<void>((resolve) => (release = resolve));
      running.state.control.faults.push({ ...fault, answerAfter });
      return release;
    },
    lastRequest: () => running.state.requests.at(-1)!,
    /** What the user does on the payment provider's page. */
    pay: (paymentId: string) => axios.post(`${running.url}/pay/${paymentId}/pay`),
  };
}

export async function signInAsGuest() {
  return apiService.registerAppUser(await getDeviceId(), 'android', 'Pixel 9', '1.2.10');
}

/** An owner's session, with the role stored as the session layer would. */
export async function signInAsOwner(email = 'owner@corvath.example') {
  await apiService.authEmailStart(email);
  const answer = await apiService.authEmailVerify(email, '424242');
  if (!answer.success) throw new Error(answer.error);
  storage.invalidateSession();
  await storage.setUserRole(answer.data.role);
  return answer.data;
}
