import { createEmitter } from '@/tools/emitter';
import { createStore } from '@/tools/store';
import type { AppStateStatus } from '../appState/types';
import type { NetworkState } from '../network/types';
import type { PickAnswer } from '../pickers/types';
import type { Controls } from './controls';

const WIFI: NetworkState = {
  isConnected: true,
  isInternetReachable: true,
  type: 'wifi',
  cellularGeneration: null,
};

const USUAL_APPEARANCE = {
  colorScheme: null as 'light' | 'dark' | null,
  /** The colour scheme that the application has set, which counts more than the system's. */
  ownScheme: null as 'light' | 'dark' | null,
  reduceMotion: false,
  fontScale: 1,
};

/** The surroundings of a simulated device: its network, its user's hand, the links that reach it. */
export const world = {
  network: createStore<NetworkState>(WIFI),
  appState: createStore<AppStateStatus>('active'),
  links: createEmitter<string>(),
  launchLink: null as string | null,
  openedLinks: [] as string[],
  /** Whether links of other applications find one that opens them. */
  foreignApps: true,
  /** The newest handler is asked first; the first that answers true keeps the key. */
  backHandlers: [] as (() => boolean)[],
  appearance: createStore(USUAL_APPEARANCE),
  /** The height of the keyboard on the screen; 0 while it is away. */
  keyboardHeight: createStore(0),
  nativeEvents: createEmitter<{ name: string; payload: unknown }>(),
  announced: [] as string[],
  copied: null as string | null,
  shared: [] as { title?: string; message: string; url?: string }[],
  /** What the next pickers answer, in place of asking. */
  pickAnswers: [] as PickAnswer[],
  controls: {} as Record<string, Controls>,
};

/** Presses the hardware back key; false when nobody took it, which leaves the application. */
export function pressBack(): boolean {
  return [...world.backHandlers].reverse().some((handler) => handler());
}

export function setNetwork(
  type: 'wifi' | 'cellular' | 'ethernet' | 'vpn' | 'none' | 'unknown',
  cellularGeneration: string | null = type === 'cellular' ? '4g' : null,
): void {
  const on = type !== 'none';
  world.network.set({
    isConnected: type === 'unknown' ? null : on,
    isInternetReachable: type === 'unknown' ? null : on,
    type,
    cellularGeneration,
  });
}

export function resetWorld(): void {
  world.network.set(WIFI);
  world.appState.set('active');
  world.launchLink = null;
  world.openedLinks.length = 0;
  world.foreignApps = true;
  world.backHandlers.length = 0;
  world.appearance.set(USUAL_APPEARANCE);
  world.keyboardHeight.set(0);
  world.announced.length = 0;
  world.copied = null;
  world.shared.length = 0;
  world.pickAnswers.length = 0;
}
