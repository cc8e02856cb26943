import { apiService } from '@/api/apiService';
import { isRefusedForGood } from '@/api/result';
import { initSentry } from '@/core/crashReporting';
import { getDeviceId, getDeviceType, getFormFactor } from '@/core/identity';
import { isFirstTime } from '@/core/flags';
import { APP_STORAGE_KEYS, sessionEpoch, storage } from '@/core/storage';
import {
  ANALYTICS_PREFERENCE_KEY,
  hydrateTelemetryConsent,
  isTelemetryEnabled,
  readTelemetryConsent,
  setTelemetryConsent,
} from '@/core/telemetryConsent';
import { scrubTelemetry } from '@/core/telemetryScrub';
import { deviceInfo } from '@/platform/deviceInfo';
import { isWithinNext } from '@/tools/dates';
import { createSerialChain } from '@/tools/serialChain';
import { singleFlight } from '@/tools/singleFlight';
import { AppMetrica, eventAppVersion } from './appMetrica';
import { recordedNames } from './eventNames';
import { EventQueue } from './eventQueue';
import {
  DEFAULT_EVENT_SOURCE,
  newId,
  type AnalyticsEvent,
  type AnalyticsEventMeta,
  type EventPayload,
} from './eventRecord';

const INSTALL_ID_KEY = APP_STORAGE_KEYS.analyticsInstallId;
const FIRST_OPEN_KEY = APP_STORAGE_KEYS.analyticsFirstOpenSent;

const BATCH_SIZE = 25;
const FLUSH_DELAY_MS = 1200;
const FIRST_RETRY_MS = 5000;
const LONGEST_RETRY_MS = 300_000;
const NEW_SESSION_AFTER_MS = 120_000;

interface EventUser {
  id: string;
  identityType: string;
  accountId: string;
}

const DEVICE_ONLY: EventUser = { id: '', identityType: 'device', accountId: '' };

/** They end with a change of account, which drops what the former account has left unsent. */
const TOLD_OF_DEVICE: ReadonlySet<string> = new Set(['auth_started', 'device_limit_logout']);

/**
 * Product analytics: keeps what happens in a queue on the device and delivers it in batches. Without the
 * user's consent it records nothing. Recording never waits for the network and never fails its caller.
 */
export class AnalyticsService {
  /** Null until the stored choice has been read. */
  private enabled: boolean | null = null;
  /** Raised by every choice; what was begun under an earlier one is dropped. */
  private consentGeneration = 0;
  /** Calls off a delivery of that generation: without an answer it would go on to the fallback origin. */
  private withdrawal = new AbortController();
  private initialized = false;
  private installId = '';
  private deviceId = '';
  private sessionId = newId('sess');
  private backgroundedAt = 0;
  private user = DEVICE_ONLY;
  private experiments: Record<string, unknown> = {};
  private flushBlockedUntil = 0;
  private flushFailures = 0;
  private currentScreen = '';
  private userStatus = 'unknown';
  private flushTimer: ReturnType<typeof setTimeout> | null = null;
  private flushInFlight = false;

  private readonly queue = new EventQueue();
  private readonly appMetrica = new AppMetrica();
  private readonly storeInOrder = createSerialChain();

  /** Runs once, at the first event or when the lifecycle is followed. */
  async init(): Promise<void> {
    if (this.initialized) return;
    this.initialized = true;
    sessionEpoch.subscribe(() => {
      this.setUser(null);
      void this.queue.forgetAccount();
    });
    if (!(await this.isEnabled())) return;
    this.appMetrica.activate();
    await this.readIds();
    await this.queue.read();
    if (await isFirstTime(FIRST_OPEN_KEY)) await this.track('first_open', { first_open: true });
    await this.track('app_opened');
    this.scheduleFlush();
  }

  /** Fails when the choice can't be stored; it holds for this run all the same. */
  async setEnabled(enabled: boolean): Promise<void> {
    this.enabled = enabled;
    const applied = setTelemetryConsent(enabled);
    const generation = ++this.consentGeneration;
    this.withdrawal.abort();
    this.withdrawal = new AbortController();
    this.cancelFlush();
    this.queue.clear();
    this.appMetrica.setSending(enabled);

    await applied;
    try {
      // In order, so that of two quick choices the later one stays.
      await this.storeInOrder(() => storage.setString(ANALYTICS_PREFERENCE_KEY, String(enabled)));
    } finally {
      await this.queue.store();
    }
    if (!enabled || !this.isCurrent(generation)) return;
    initSentry().catch(() => undefined);
    this.appMetrica.activate();
    await this.readIds();
  }

  async isEnabled(): Promise<boolean> {
    if (this.enabled === null) {
      const generation = this.consentGeneration;
      const stored = await readTelemetryConsent();
      if (generation === this.consentGeneration) this.enabled = stored;
    }
    await hydrateTelemetryConsent();
    if (this.isAllowed()) return true;
    this.appMetrica.setSending(false);
    this.queue.clear();
    await this.queue.store();
    return this.isAllowed();
  }

  setUserStatus(status: string): void {
    this.userStatus = status || 'unknown';
  }

  setUser(
    userId?: string | number | null,
    identityType = 'account',
    accountId?: string | number | null,
  ): void {
    const id = userId ? String(userId) : '';
    this.user = {
      id,
      identityType: id ? identityType : DEVICE_ONLY.identityType,
      accountId: accountId ? String(accountId) : id,
    };
  }

  setExperiments(assignments: unknown): void {
    this.experiments = typeof assignments === 'object' ? { ...assignments } : {};
  }

  /** True when the application was away long enough for a new session. */
  noteForeground(now = Date.now()): boolean {
    const rotate = this.backgroundedAt > 0 && now - this.backgroundedAt >= NEW_SESSION_AFTER_MS;
    if (rotate) this.sessionId = newId('sess');
    this.backgroundedAt = 0;
    return rotate;
  }

  noteBackground(now = Date.now()): void {
    this.backgroundedAt = now;
  }

  getSessionId(): string {
    return this.sessionId;
  }

  setCurrentScreen(name: string): void {
    this.currentScreen = name;
  }

  async trackScreen(name: string): Promise<void> {
    if (!name || name === this.currentScreen) return;
    this.currentScreen = name;
    await this.track('screen_viewed', { screen: name }, { screen: name });
  }

  /** Resolves when the event is in the queue, or lost; never fails. */
  async track(given: string, properties: EventPayload = {}, meta: AnalyticsEventMeta = {}): Promise<void> {
    // Who it is may change before the event is recorded.
    const user = TOLD_OF_DEVICE.has(given) ? DEVICE_ONLY : this.user;
    const isSameSession = storage.sameSession();
    try {
      if (!this.initialized) await this.init();
      if (!(await this.isEnabled())) return;
      const generation = this.consentGeneration;
      // Waits only for the ids, not for a running `init`: that one waits for events that it records itself.
      await this.readIds();

      const { name, copies } = recordedNames(given);
      const safeMeta = scrubTelemetry(meta) as AnalyticsEventMeta;
      const payload = this.payloadOf(scrubTelemetry(properties) as EventPayload, safeMeta, user);
      const isStillWanted = () => this.isCurrent(generation) && (!user.id || isSameSession());
      await this.queue.add(this.recordOf(name, payload, safeMeta), isStillWanted);
      for (const copy of copies) {
        await this.queue.add(this.recordOf(copy, { ...payload, alias_of: name }, safeMeta), isStillWanted);
      }
      if (!isStillWanted()) return;
      this.appMetrica.report(name, payload, safeMeta, this.deviceId);
      this.scheduleFlush();
    } catch {
      // An event that can't be recorded is lost; whoever raised it has better things to do.
    }
  }

  /** Records an event without waiting for it. */
  trackNow(name: string, properties?: EventPayload, meta?: AnalyticsEventMeta): void {
    void this.track(name, properties, meta);
  }

  async flush(now = Date.now()): Promise<void> {
    if (!(await this.isEnabled())) return;
    const generation = this.consentGeneration;
    if (this.flushInFlight || isWithinNext(LONGEST_RETRY_MS, this.flushBlockedUntil, now)) return;
    this.flushInFlight = true;
    // Before the queue is read: events that a change of account removes meanwhile are still in what it gives.
    const isSameSession = storage.sameSession();
    try {
      const batch = (await this.queue.read()).slice(0, BATCH_SIZE);
      if (batch.length === 0 || !this.isCurrent(generation)) return;
      const { settled, failed } = await this.deliver(batch, isSameSession);
      if (!this.isCurrent(generation)) return;
      await this.queue.remove(settled);
      if (failed) return this.backOff(now);
      this.flushFailures = 0;
      this.flushBlockedUntil = 0;
      if ((await this.queue.read()).length > 0) this.scheduleFlush();
    } finally {
      this.flushInFlight = false;
    }
  }

  /** For reports of faults, which name the installation whatever the consent to analytics. */
  async getDiagnosticsInstallId(): Promise<string> {
    this.installId ||= await this.getInstallId().catch(() => '');
    return this.installId;
  }

  readonly getInstallId = singleFlight(async (): Promise<string> => {
    const stored = await storage.getString(INSTALL_ID_KEY);
    if (stored) return stored;
    const id = newId('install');
    await storage.setString(INSTALL_ID_KEY, id);
    return id;
  });

  private scheduleFlush(delayMs = FLUSH_DELAY_MS): void {
    if (!this.enabled) return;
    this.cancelFlush();
    this.flushTimer = setTimeout(() => {
      this.flushTimer = null;
      void this.flush();
    }, delayMs);
  }

  private cancelFlush(): void {
    if (this.flushTimer) clearTimeout(this.flushTimer);
    this.flushTimer = null;
  }

  /**
   * A batch that the service refuses for good is sent again in halves, until only the event that it refuses is
   * left out. Gives the events that needn't be sent again, and whether the others have to wait.
   */
  private async deliver(
    batch: AnalyticsEvent[],
    isSameSession: () => boolean,
  ): Promise<{ settled: AnalyticsEvent[]; failed: boolean }> {
    const { signal } = this.withdrawal;
    const settled: AnalyticsEvent[] = [];
    const parts = [batch];
    while (parts.length > 0 && isSameSession()) {
      const part = parts.shift()!;
      const answer = await apiService.ingestAnalyticsEvents(part, signal);
      const refused = !answer.success && isRefusedForGood(answer);
      if (answer.success || (refused && part.length === 1)) settled.push(...part);
      else if (refused) parts.unshift(...halvesOf(part));
      else return { settled, failed: true };
    }
    return { settled, failed: false };
  }

  private backOff(now: number): void {
    this.flushFailures += 1;
    const delayMs = Math.min(FIRST_RETRY_MS * 2 ** (this.flushFailures - 1), LONGEST_RETRY_MS);
    this.flushBlockedUntil = now + delayMs;
    this.scheduleFlush(delayMs);
  }

  private isAllowed(): boolean {
    return this.enabled === true && isTelemetryEnabled();
  }

  private isCurrent(generation: number): boolean {
    return generation === this.consentGeneration && this.isAllowed();
  }

  private async readIds(): Promise<void> {
    const [, deviceId] = await Promise.all([
      this.getDiagnosticsInstallId(),
      this.deviceId || getDeviceId().catch(() => ''),
    ]);
    this.deviceId = deviceId;
  }

  private payloadOf(properties: EventPayload, meta: AnalyticsEventMeta, user: EventUser): EventPayload {
    const status = properties.user_status;
    return {
      ...properties,
      platform: 'android',
      platform_version: deviceInfo.osVersion,
      device_type: getDeviceType(),
      form_factor: getFormFactor(),
      screen: meta.screen ?? this.currentScreen,
      session_id: this.sessionId,
      install_id: this.installId,
      user_status: String(
        status === undefined || status === null || status === '' ? this.userStatus : status,
      ),
      identity_type: user.identityType,
      ...(user.id && { user_id: user.id }),
      ...(user.accountId && { account_id: user.accountId }),
      ...(Object.keys(this.experiments).length > 0 && { experiments: this.experiments }),
    };
  }

  private recordOf(type: string, payload: EventPayload, meta: AnalyticsEventMeta): AnalyticsEvent {
    return {
      event_id: newId('evt'),
      event_type: type,
      occurred_at: new Date().toISOString(),
      platform: 'android',
      app_surface: 'mobile',
      app_version: eventAppVersion(),
      device_id: this.deviceId,
      install_id: this.installId,
      session_id: this.sessionId,
      screen: meta.screen ?? this.currentScreen,
      status: meta.status,
      error_code: meta.errorCode,
      severity: meta.severity,
      duration_ms: meta.durationMs,
      source: meta.source ?? DEFAULT_EVENT_SOURCE,
      payload,
    };
  }
}

function halvesOf<T>(list: T[]): T[][] {
  const middle = Math.floor(list.length / 2);
  return [list.slice(0, middle), list.slice(middle)];
}

export const analyticsService = new AnalyticsService();
