import { randomBytes } from 'node:crypto';
import { Commerce, createCommerce } from './commerceState';
import { createRemoteControl, RemoteControl } from './remoteControl';

/** Everything the backend knows, in memory. Both origins, the developer's page and in-process tests share it. */
export interface BackendState {
  accounts: Map<string, Account>;
  sessions: Map<string, Session>;
  accessTokens: Map<string, { sessionId: string; expiresAt: number }>;
  /** Each account's subscription link: its secret path segment, and the user id in the lines behind it. */
  links: Map<string, { token: string; uuid: string }>;
  emailCodes: Map<string, EmailCode>;
  telegramLinks: Map<string, TelegramLink>;
  /** Tokens that the bot hands back to the application, with the Telegram user that each stands for. */
  telegramTokens: Map<string, string>;
  invites: Map<string, Invite>;
  pairings: Map<string, Pairing>;
  /** Answers by "Idempotency-Key", so that a repeated request gets the same one again. */
  answered: Map<string, { fingerprint: string; status: number; body: unknown }>;
  /** Confirmations of protected operations by e-mail code, by challenge id. */
  confirmations: Map<string, Confirmation>;
  operations: Map<string, Operation>;
  reported: Reported;
  files: Map<string, StoredFile>;
  commerce: Commerce;
  control: RemoteControl;
  /** What was asked lately, newest last. */
  requests: RecordedRequest[];
  nextId: number;
}

export interface Account {
  /** Decimal digits, as the client's journals expect. */
  id: string;
  name: string;
  email: string | null;
  telegramId: string | null;
  /** Subjects of platform sign-ins ("apple:…"). */
  social: string[];
  checkoutEmail: string | null;
  createdAt: string;
  plan: Plan;
  devices: Device[];
  deletion: { due_at: string; receipt: string; status: string } | null;
  messaging: Messaging;
}

export interface Plan {
  status: 'trial' | 'free' | 'paid' | 'expired';
  /** End of a trial or of the paid time. */
  endsAt: string | null;
  trialStartedAt: string | null;
  trialEndsAt: string | null;
  trafficLimitBytes: number | null;
  trafficUsedBytes: number;
  trafficResetAt: string | null;
  maxDevices: number;
  period: { id: string; days: number; amountRub: number; rateId: number } | null;
  autoRenew: boolean;
  paymentMethod: PaymentMethod | null;
  retention: { percent: number; reason: string; acceptedAt: string } | null;
}

export interface PaymentMethod {
  type: 'bank_card' | 'sbp' | 'sberbank';
  last4: string;
  network: string;
  expMonth: string;
  expYear: string;
  revision: string;
}

export interface Device {
  id: string;
  /** Installation id; null for a device that only uses the subscription link. */
  clientDeviceId: string | null;
  /** The user id inside the device's server lines. */
  uuid: string;
  /** The secret part of the subscription link that another client uses on the device. */
  linkToken: string;
  name: string;
  editableName: string | null;
  type: string;
  platform: string;
  modelName: string | null;
  formFactor: string | null;
  displayFormFactor: string | null;
  isActive: boolean;
  createdAt: string;
  lastSeenAt: string;
  vpnState: string | null;
  revision: string;
}

export interface Session {
  id: string;
  accountId: string;
  role: 'owner' | 'child' | 'guest';
  installationId: string;
  refreshToken: string;
  /** The refresh token before the last refresh: still good for a moment, in case its answer got lost. */
  previous: { token: string; until: number } | null;
}

export interface Messaging {
  pushTokens: { token: string; deviceId: string; platform: string }[];
  pushEnabled: boolean;
  preferences: Record<string, unknown>;
  tickets: Ticket[];
  /** Days with the VPN on, as "2026-01-31". */
  streakDays: string[];
  /** Surveys and messages that are over for this user. */
  finished: string[];
}

export interface Ticket {
  id: string;
  subject: string;
  status: 'open' | 'answered' | 'closed';
  updatedAt: string;
  unreadForUser: number;
  messages: TicketMessage[];
}

export interface TicketMessage {
  id: string;
  senderType: 'user' | 'agent' | 'system';
  text: string;
  createdAt: string;
  attachments: Record<string, unknown>[];
}

interface StoredFile {
  name: string;
  type: string;
  content: Buffer;
}

/** What applications reported about themselves. */
export interface Reported {
  userEvents: Record<string, unknown>[];
  analytics: unknown[];
  installs: Record<string, unknown>[];
  diagnostics: Record<string, unknown>[];
  openedPushes: Record<string, unknown>[];
  engagement: Record<string, unknown>[];
}

/** A code on its way by e-mail: by address for a sign-in, by challenge id for an address that is added. */
export interface EmailCode {
  email: string;
  code: string;
  /** Token of the link in the same e-mail. */
  linkToken: string;
  expiresAt: number;
  attemptsLeft: number;
  /** The account that the address is added to. */
  accountId: string | null;
}

interface TelegramLink {
  status: 'pending' | 'linked' | 'conflict';
  /** Account that asked for the link; null for a plain sign-in. */
  accountId: string | null;
  telegramId: string | null;
  expiresAt: number;
  /** The session that came of it, for polls whose answer got lost. */
  answer: unknown;
}

export interface Confirmation {
  accountId: string;
  expiresAt: number;
  /** Proof of the entered code; used once. */
  proof: string | null;
}

export interface Invite {
  code: string;
  accountId: string;
  expiresAt: number;
  /** Who used it: only that device, with the nonce it made, may ask for its session again. */
  claimedBy: { installationId: string; nonce: string } | null;
}

export interface Pairing {
  challenge: string;
  secret: string;
  installationId: string;
  deviceName: string;
  expiresAt: number;
  approvedBy: string | null;
  answer: unknown;
}

/** A protected account operation, found again by its key. */
export interface Operation {
  id: string;
  accountId: string;
  key: string;
  /** What was asked for, to refuse the same key with another wish. */
  payload: string;
  receipt: Record<string, unknown>;
}

interface RecordedRequest {
  origin: 'primary' | 'fallback';
  method: string;
  /** Below "/api/mobile/v1", without the query. */
  path: string;
  query: Record<string, unknown>;
  headers: Record<string, unknown>;
  body: unknown;
  status: number | null;
}

export function createState(): BackendState {
  return {
    accounts: new Map(),
    sessions: new Map(),
    accessTokens: new Map(),
    links: new Map(),
    emailCodes: new Map(),
    telegramLinks: new Map(),
    telegramTokens: new Map(),
    invites: new Map(),
    pairings: new Map(),
    answered: new Map(),
    confirmations: new Map(),
    operations: new Map(),
    reported: {
      userEvents: [],
      analytics: [],
      installs: [],
      diagnostics: [],
      openedPushes: [],
      engagement: [],
    },
    files: new Map(),
    commerce: createCommerce(),
    control: createRemoteControl(),
    requests: [],
    // No id comes twice, whatever was forgotten: devices keep what they know about an account by its id.
    nextId: Date.now(),
  };
}

export function newId(state: BackendState): string {
  return String(state.nextId++);
}

export const hex = (digits: number) => randomBytes(digits / 2).toString('hex');
