import { randomBytes, randomUUID } from 'node:crypto';
import { Commerce, createCommerce } from './commerceState';
import { createRemoteControl, RemoteControl } from './remoteControl';

/** Everything the backend knows, in memory. Both origins, the developer's page and in-process tests share it. */
export interface BackendState {
  accounts: Map<string, Account>;
  sessions: Map<string, Session>;
  accessTokens: Map<string, { sessionId: string; expiresAt: number }>;
  /** Secret path segment of each account's subscription link. */
  linkTokens: Map<string, string>;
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

export interface StoredFile {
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

export interface TelegramLink {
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

export interface RecordedRequest {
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
    linkTokens: new Map(),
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
    nextId: 1001,
  };
}

export const DAY = 86_400_000;
export const GB = 1_073_741_824;

export function newId(state: BackendState): string {
  return String(state.nextId++);
}

export const hex = (digits: number) => randomBytes(digits / 2).toString('hex');
export const inFuture = (ms: number) => new Date(Date.now() + ms).toISOString();
export const now = () => new Date().toISOString();

export function freePlan(): Plan {
  return {
    status: 'free',
    endsAt: null,
    trialStartedAt: null,
    trialEndsAt: null,
    trafficLimitBytes: 10 * GB,
    trafficUsedBytes: 0,
    trafficResetAt: inFuture(30 * DAY),
    maxDevices: 1,
    period: null,
    autoRenew: false,
    paymentMethod: null,
    retention: null,
  };
}

export function trialPlan(days: number): Plan {
  const end = inFuture(days * DAY);
  return {
    ...freePlan(),
    status: 'trial',
    endsAt: end,
    trialStartedAt: now(),
    trialEndsAt: end,
    trafficLimitBytes: null,
    trafficResetAt: null,
    maxDevices: 1,
  };
}

export function paidPlan(days: number, maxDevices = 5): Plan {
  return {
    ...freePlan(),
    status: 'paid',
    endsAt: inFuture(days * DAY),
    trafficLimitBytes: null,
    trafficResetAt: null,
    maxDevices,
    period: { id: 'month', days: 30, amountRub: 299, rateId: 2 },
    autoRenew: true,
    paymentMethod: {
      type: 'bank_card',
      last4: '4242',
      network: 'MIR',
      expMonth: '12',
      expYear: '2031',
      revision: hex(64),
    },
  };
}

export function createAccount(state: BackendState, name: string): Account {
  const account: Account = {
    id: newId(state),
    name,
    email: null,
    telegramId: null,
    social: [],
    checkoutEmail: null,
    createdAt: now(),
    plan: state.control.newGuest === 'trial' ? trialPlan(3) : freePlan(),
    devices: [],
    deletion: null,
    messaging: {
      pushTokens: [],
      pushEnabled: true,
      preferences: {},
      tickets: [],
      streakDays: [],
      finished: [],
    },
  };
  state.accounts.set(account.id, account);
  return account;
}

export interface DeviceDetails {
  name?: string;
  type?: string;
  platform?: string;
  modelName?: string;
  formFactor?: string;
}

/** The account's record of this installation, made when there is none; null when every slot is taken. */
export function takeDeviceSlot(
  state: BackendState,
  account: Account,
  installationId: string | null,
  details: DeviceDetails,
): Device | null {
  const known = installationId && account.devices.find((one) => one.clientDeviceId === installationId);
  if (known) {
    known.lastSeenAt = now();
    known.name = known.editableName ?? details.name ?? known.name;
    known.isActive = true;
    return known;
  }
  if (usedSlots(account) >= account.plan.maxDevices) return null;
  const device: Device = {
    id: newId(state),
    clientDeviceId: installationId,
    uuid: randomUUID(),
    name: details.name ?? 'Device',
    editableName: null,
    type: details.type ?? 'other',
    platform: details.platform ?? details.type ?? 'other',
    modelName: details.modelName ?? null,
    formFactor: details.formFactor ?? null,
    displayFormFactor: null,
    isActive: true,
    createdAt: now(),
    lastSeenAt: now(),
    vpnState: null,
    revision: hex(64),
  };
  account.devices.push(device);
  return device;
}

export function usedSlots(account: Account): number {
  return account.devices.filter((device) => device.isActive).length;
}

/** What the plan is worth right now: a trial or paid time that has run out is "expired". */
export function planStatus(plan: Plan): Plan['status'] {
  const over = plan.endsAt !== null && Date.parse(plan.endsAt) <= Date.now();
  return over && plan.status !== 'free' ? 'expired' : plan.status;
}
