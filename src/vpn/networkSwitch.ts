import { trackNow } from '@/core/analyticsPort';
import { canAttemptNetworkRequest } from '@/core/reachability';
import { networkSwitch } from '@/core/storedChoices';
import { appState } from '@/platform/appState';
import { inTime } from '@/platform/appState/inTime';
import { onReturn } from '@/platform/appState/onReturn';
import { networkState } from '@/platform/network';
import { moveToCellular, recordDecision, returnToWifi, type Transition } from './networkMoves';
import { vpnMachine } from './vpnMachine';

const POLL_PERIOD_MS = 10_000;
const CHECK_DELAY_MS = 1200;
const FOREGROUND_CHECK_DELAY_MS = 250;
const MAX_ATTEMPTS = 3;

/** One reading of the network that carries the tunnel. */
export interface TransportSnapshot {
  type: string;
  isCellular: boolean;
}

/**
 * Moves a running tunnel to a server for cellular networks when the device leaves Wi-Fi, and back when it
 * returns. The result ends that.
 */
export function registerNetworkSwitchWatcher(): () => void {
  let callOff = () => {};
  let last: TransportSnapshot | null = null;
  /** A change that the tunnel hasn't followed yet. */
  let pending: (Transition & { isCellular: boolean; attempts: number }) | null = null;
  let isChecking = false;
  let isNewsMissed = false;
  let isRemoved = false;
  let wasConnected = false;

  async function check(): Promise<void> {
    isNewsMissed = isChecking;
    if (isChecking) return;
    isChecking = true;
    try {
      await follow(await readTransport());
    } finally {
      isChecking = false;
    }
    // Out of sight no poll finds what changed during a long move.
    if (isNewsMissed && (await readTransport())?.isCellular !== last?.isCellular) schedule(CHECK_DELAY_MS);
  }

  async function follow(current: TransportSnapshot | null): Promise<void> {
    // Without a network there is none to follow, and the next one may be the same.
    if (!current) return;
    const previous = last;
    last = current;
    // A tunnel that is already up on cellular at start stays where it is.
    if (!previous) return;
    // The device went back before the tunnel had moved.
    if (pending && pending.isCellular !== current.isCellular) pending = null;
    if (previous.isCellular !== current.isCellular) {
      trackNow('network_transport_changed', {
        from: previous.type,
        to: current.type,
        detected_by: 'app',
        app_state: appState.current(),
      });
      pending = { isCellular: current.isCellular, attempts: 0 };
    }
    if (!pending) return;
    if (pending.attempts >= MAX_ATTEMPTS) {
      recordDecision('skipped', 'pending_attempts_exhausted');
      pending = null;
      return;
    }
    pending.attempts += 1;
    if (!(await networkSwitch.readOrDefault())) {
      recordDecision('skipped', 'auto_switch_disabled');
      pending = null;
      return;
    }
    const move = current.isCellular ? moveToCellular : returnToWifi;
    if (await move(pending)) pending = null;
  }

  const schedule = (ms: number) => {
    if (isRemoved) return;
    callOff();
    callOff = inTime(ms, () => void check());
  };
  const removers = [
    networkState.subscribe(() => schedule(CHECK_DELAY_MS)),
    onReturn(() => schedule(FOREGROUND_CHECK_DELAY_MS)),
    vpnMachine.subscribe(({ state }) => {
      const isConnected = state === 'connected';
      // The tunnel that should have followed may have been down just then.
      if (pending && isConnected && !wasConnected) schedule(CHECK_DELAY_MS);
      wasConnected = isConnected;
    }),
  ];
  const poll = setInterval(() => {
    if (appState.current() === 'active') schedule(CHECK_DELAY_MS);
  }, POLL_PERIOD_MS);
  schedule(0);
  return () => {
    isRemoved = true;
    callOff();
    clearInterval(poll);
    for (const remove of removers) remove();
  };
}

/** Under the tunnel, the system may name only the tunnel itself; whether it costs money then gives it away. */
async function readTransport(): Promise<TransportSnapshot | null> {
  const state = await networkState.fetch().catch(() => null);
  if (!state || !canAttemptNetworkRequest(state)) return null;
  const { type, isConnectionExpensive } = state;
  const isCellular = type === 'cellular' || (type === 'vpn' && isConnectionExpensive === true);
  return { type, isCellular };
}
