import { createEmitter } from '@/tools/emitter';
import type { NotificationPermission } from '../notificationPermission/types';
import type { PushData, PushMessaging } from '../pushMessaging/types';
import { controlled } from './controls';
import { world } from './world';

interface Kept {
  token: string | null;
  /** How many tokens this device has had. */
  tokens: number;
  permission: boolean;
}

const NEW_DEVICE: Kept = { token: null, tokens: 0, permission: false };
const FORGETFUL = { load: (): string | null => null, save: (_text: string): void => undefined };

let storage = FORGETFUL;
let kept: Kept | null = null;
let launchMessage: PushData | null = null;
/** The push library keeps what was opened while the application ran, and takes it for the next launch message. */
let lastOpened: PushData | null = null;
let backgroundHandler: ((data: PushData) => Promise<unknown>) | null = null;
let askPermission = async () => true;

const messages = createEmitter<PushData>();
const openers = new Set<(data: PushData) => void>();
/** Opened messages wait here until somebody listens, as they do in the push library. */
let unheard: PushData[] = [];
const tokens = createEmitter<string>();

function state(): Kept {
  kept ??= { ...NEW_DEVICE, ...(JSON.parse(storage.load() ?? '{}') as Partial<Kept>) };
  return kept;
}

function keep(change: Partial<Kept>): void {
  kept = { ...state(), ...change };
  storage.save(JSON.stringify(kept));
}

function newToken(): string {
  const number = state().tokens + 1;
  const token = `push-token-${number}`;
  keep({ token, tokens: number });
  return token;
}

/** A message without a time was sent just now. */
const sent = (message: PushData): PushData => ({ sent_time: String(Date.now()), ...message });

const service = controlled<PushMessaging>({
  setBackgroundHandler(handler) {
    backgroundHandler = handler;
  },
  async getLaunchMessage() {
    const message = lastOpened ?? launchMessage;
    if (lastOpened) lastOpened = null;
    else launchMessage = null;
    return message;
  },
  onOpened(listener) {
    openers.add(listener);
    unheard.splice(0).forEach(listener);
    return () => void openers.delete(listener);
  },
  onMessage: messages.subscribe,
  onTokenRefresh: (listener) => tokens.subscribe(() => listener()),
  async enableAutoInit() {},
  getToken: async () => state().token ?? newToken(),
  /** Nothing is deleted on the device alone: without a network the token stays, and messages go on. */
  async deleteToken() {
    if (state().token && world.network.get().isConnected === false) throw new Error('SERVICE_NOT_AVAILABLE');
    keep({ token: null });
  },
});

const permission = controlled<NotificationPermission>({
  isGranted: async () => state().permission,
  async request() {
    if (!state().permission && (await askPermission())) keep({ permission: true });
    return state().permission;
  },
});

/** The push service, the notifications of a simulated device, and the hand that opens them. */
export const simulatedPush = {
  messaging: service.api,
  controls: service.controls,
  permission: permission.api,
  permissionControls: permission.controls,
  token: () => state().token,

  /** A message comes: to the interface when it is in front, else to the background handler. */
  async arrive(message: PushData): Promise<void> {
    const data = sent(message);
    if (world.appState.get() === 'active') messages.emit(data);
    else await backgroundHandler?.(data);
  },
  /** The user opens a notification while the application still runs. */
  tap(message: PushData): void {
    const data = sent(message);
    lastOpened = data;
    world.appState.set('active');
    if (openers.size === 0) unheard.push(data);
    else [...openers].forEach((listener) => listener(data));
  },
  /** The next start comes from a notification. */
  launchWith(message: PushData | null): void {
    launchMessage = message && sent(message);
  },
  /** The service gives the device another token. */
  renewToken(): void {
    tokens.emit(newToken());
  },
  allow: (isAllowed = true) => keep({ permission: isAllowed }),
  /** Where a device keeps its token and permission while the application is closed. */
  keepIn(place: typeof FORGETFUL): void {
    storage = place;
    kept = null;
  },
  /** How the system's own question is answered. */
  answerPermissionWith(ask: () => Promise<boolean>): void {
    askPermission = ask;
  },
  reset(): void {
    kept = null;
    launchMessage = null;
    lastOpened = null;
    unheard = [];
    askPermission = async () => true;
    service.controls.reset();
    permission.controls.reset();
  },
};
