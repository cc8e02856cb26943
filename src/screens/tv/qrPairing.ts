import type { apiService } from '@/api/apiService';
import type { getDeviceId, getDeviceName } from '@/core/identity';
import { sessionEpoch } from '@/core/storage';
import type { TextKey } from '@/i18n/textKey';
import type { SessionGrantAnswer } from '@/session/enterSession';
import type { SessionEntry } from '@/session/useSessionEntry';
import { asRecord } from '@/tools/jsonRecord';
import { createStore, type Store } from '@/tools/store';
import { delay } from '@/tools/withTimeout';
import { tvPairingErrorKey, tvPairingUrl } from './pairingLink';

interface QrPairingState {
  /** While a phone can still follow the code. */
  challenge: string | null;
  errorKey: TextKey | null;
  isSigningIn: boolean;
}

interface QrPairingServices {
  api: Pick<typeof apiService, 'startTvPairing' | 'pollTvPairing'>;
  identity: { getDeviceId: typeof getDeviceId; getDeviceName: typeof getDeviceName };
  isInForeground(): boolean;
  enter(grant: SessionGrantAnswer): Promise<SessionEntry>;
}

interface QrPairing extends Store<QrPairingState> {
  /** Shows a code and waits for the phone until the result is called. */
  start(): () => void;
  /** Drops the present code for a new one. */
  renew(): void;
}

const POLL_EVERY_MS = 2500;
const LONGEST_S = 180;
const SECRET = /^[0-9a-f]{64}$/;
const LOADING: QrPairingState = { challenge: null, errorKey: null, isSigningIn: false };

/** The TV's side of its sign-in by QR code. */
export function createQrPairing({ api, identity, isInForeground, enter }: QrPairingServices): QrPairing {
  const store = createStore(LOADING);
  let attempt = new AbortController();

  const fail = (errorKey: TextKey) => store.set({ ...LOADING, errorKey });

  function renew(): void {
    attempt.abort();
    attempt = new AbortController();
    store.set(LOADING);
    const { signal } = attempt;
    run(signal).catch(() => {
      if (!signal.aborted) fail('tv.qrUnavailable');
    });
  }

  async function run(signal: AbortSignal): Promise<void> {
    const [deviceId, deviceName] = await Promise.all([identity.getDeviceId(), identity.getDeviceName()]);
    if (signal.aborted) return;
    const { success, data } = await api.startTvPairing(deviceId, deviceName, signal);
    if (signal.aborted) return;
    const { challenge, secret, expires_in: seconds } = data ?? {};
    const isSound = success && tvPairingUrl(String(challenge)) && SECRET.test(String(secret));
    if (!isSound || !Number.isFinite(seconds) || seconds! <= 0) return fail('tv.qrUnavailable');

    const deadline = Date.now() + Math.min(seconds!, LONGEST_S) * 1000;
    store.set({ ...LOADING, challenge: challenge! });
    for (;;) {
      await delay(POLL_EVERY_MS);
      if (signal.aborted) return;
      if (Date.now() >= deadline) return fail('tv.pairingExpired');
      if (!isInForeground()) continue;
      const answer = await api.pollTvPairing(challenge!, secret!, deviceId, signal);
      if (signal.aborted) return;
      const grant = answer.success ? asRecord(answer.data) : null;
      if (grant && 'accessToken' in grant) return signIn(grant, signal);
      const status = 'httpStatus' in answer ? answer.httpStatus : undefined;
      // Whatever else goes wrong may pass before the code expires.
      if (status && status < 500 && status !== 429) return fail(tvPairingErrorKey(answer.errorCode));
    }
  }

  async function signIn(grant: SessionGrantAnswer, signal: AbortSignal): Promise<void> {
    store.set({ ...LOADING, isSigningIn: true });
    const entry = await enter(grant);
    if (signal.aborted || entry === 'entered') return;
    if (entry === 'overtaken') renew();
    else fail('tv.qrUnavailable');
  }

  return {
    ...store,
    renew,
    start() {
      renew();
      // A code belongs to one session, and a guest account may be registered while it shows. The TV's own sign-in
      // changes the session too, and needs no new code.
      const unsubscribe = sessionEpoch.subscribe(() => {
        if (!store.get().isSigningIn) renew();
      });
      return () => {
        unsubscribe();
        attempt.abort();
      };
    },
  };
}
