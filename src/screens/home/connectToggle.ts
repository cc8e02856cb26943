import type { AnalyticsMeta } from '@/core/analyticsPort';
import type { Location } from '@/core/records';
import { createDoubleTapGuard } from '@/tools/doubleTap';
import { createStore } from '@/tools/store';
import type { ConnectRefusal } from '@/vpn/types';

/** What the screen showed when the user pressed. */
export interface PressedOn {
  isBusy: boolean;
  isConnected: boolean;
  isDisconnecting: boolean;
  isReconnectPending: boolean;
  /** A function where the service has to be asked. */
  hasVpnAccess: boolean | (() => Promise<boolean>);
  /** Null leaves the choice to the application; undefined means that there is nowhere to go. */
  findTarget: () => Promise<Location | null | undefined>;
}

const hasAccess = ({ hasVpnAccess }: PressedOn) =>
  typeof hasVpnAccess === 'function' ? hasVpnAccess() : hasVpnAccess;

/** The key of a text to show; null when there is nothing to add to what the user sees anyway. */
type ToggleAnswer =
  | 'home.offlineSub'
  | 'home.choosePlanToConnect'
  | 'home.chooseLocation'
  | 'vpnErrors.permissionDenied'
  | 'vpnErrors.connectionFailed'
  | ConnectRefusal
  | null;

export interface ToggleServices {
  /** False in a build without the native module, which can't ask for the consent either. */
  hasTunnel(): boolean;
  /** Says why it was refused. */
  connect(location: Location | null): Promise<ToggleAnswer>;
  disconnect(): Promise<void>;
  /** Asks the system, since the screen learns of a lost network only after a moment. */
  isOnline(): Promise<boolean>;
  getSessionEpoch(): number;
  requestDataConsent(): Promise<boolean>;
  requestVpnPermission(): Promise<boolean | null | undefined>;
  /** Asks before the first connection, and never again. */
  requestNotifications: () => Promise<'skipped' | 'already_granted' | 'denied' | 'granted'>;
  feel(kind: 'light' | 'medium'): void;
  track(name: string, payload: Record<string, unknown>, meta: AnalyticsMeta): void;
}

/**
 * What a press of the big toggle does: it disconnects, calls off a running connect, or connects once every
 * gate in front of that is open.
 */
export function createConnectToggle(services: ToggleServices) {
  const guard = createDoubleTapGuard();
  /** The connect under way. */
  let running: object | null = null;
  let isAtGates = false;
  /** True while a press waits for the user's answers. */
  const isAsking = createStore(false);

  async function press(pressed: PressedOn): Promise<ToggleAnswer> {
    if (guard.isSecondTap() || pressed.isDisconnecting) return null;
    if (running || pressed.isBusy || pressed.isReconnectPending) {
      running = null;
      return stop();
    }
    if (isAtGates) return null;
    isAtGates = true;
    try {
      if (pressed.isConnected) return await stop();
      if (!(await services.isOnline())) return 'home.offlineSub';
      if (!(await hasAccess(pressed))) return 'home.choosePlanToConnect';
      const target = await pressed.findTarget();
      if (target === undefined) return 'home.chooseLocation';
      if (!services.hasTunnel()) return 'vpnErrors.connectionFailed';
      isAsking.set(true);
      const answer = await passGates();
      // Without `await`, so that the questions count as over once the connect has begun, not when it has ended.
      return answer === 'open' ? start(target) : answer;
    } finally {
      isAtGates = false;
      isAsking.set(false);
    }
  }

  async function stop(): Promise<null> {
    guard.noteAction();
    services.feel('medium');
    await services.disconnect();
    return null;
  }

  /** Connects once all questions are answered. Until it is done, another press calls it off. */
  async function start(location: Location | null): Promise<ToggleAnswer> {
    guard.noteAction();
    services.feel('light');
    const mine = {};
    running = mine;
    try {
      const refusal = await services.connect(location);
      return running === mine ? refusal : null;
    } finally {
      if (running === mine) running = null;
    }
  }

  /**
   * Asks the user for what a connect needs. Null ends the press without a text: the user has just said no, or the
   * account has changed.
   */
  async function passGates(): Promise<ToggleAnswer | 'open'> {
    const epoch = services.getSessionEpoch();
    const isSameSession = () => services.getSessionEpoch() === epoch;
    if (!(await services.requestDataConsent())) return null;
    if (!isSameSession()) return null;

    let permission = await services.requestVpnPermission();
    if (permission !== false && isSameSession()) await askForNotifications();
    // Without any answer from the system, its dialog may have been covered by another one: it is asked once more.
    permission ??= await services.requestVpnPermission();
    if (!isSameSession()) return null;

    const isGranted = permission === true;
    services.track(
      'vpn_permission_prompted',
      { source: 'first_vpn_connect', granted: isGranted },
      { status: isGranted ? 'success' : 'failed' },
    );
    return isGranted ? 'open' : 'vpnErrors.permissionDenied';
  }

  async function askForNotifications(): Promise<void> {
    const answer = await services.requestNotifications();
    if (answer !== 'granted' && answer !== 'denied') return;
    services.track(
      `push_permission_${answer}`,
      { source: 'before_first_vpn_connect' },
      { status: answer === 'granted' ? 'success' : 'failed' },
    );
  }

  return { press, isAsking, noteAction: guard.noteAction };
}
