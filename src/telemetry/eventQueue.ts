import { storage } from '@/core/storage';
import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { createSerialChain } from '@/tools/serialChain';
import { parseList } from '@/tools/jsonRecord';
import type { AnalyticsEvent } from './eventRecord';

const QUEUE_KEY = APP_STORAGE_KEYS.analyticsQueue;

/** The events that wait for their delivery. From the first call on, the queue in memory is the true one. */
export class EventQueue {
  private events: AnalyticsEvent[] | null = null;
  private readonly writeInOrder = createSerialChain();
  private waitingWrite: Promise<void> | null = null;

  async read(): Promise<AnalyticsEvent[]> {
    if (!this.events) {
      const stored = parseQueue(await storage.getString(QUEUE_KEY).catch(() => null));
      // Another call may have read it meanwhile, or a choice emptied it.
      this.events ??= stored;
    }
    return this.events;
  }

  async add(event: AnalyticsEvent, isStillWanted: () => boolean): Promise<void> {
    // An event that can't be written as JSON would keep all others from being stored and sent.
    JSON.stringify(event);
    await this.read();
    if (!isStillWanted()) return;
    const events = (this.events ??= []);
    events.push(event);
    trimQueue(events);
    await this.store();
  }

  /** Looks for them by id: a full queue may have dropped some during the request. */
  async remove(settled: readonly AnalyticsEvent[]): Promise<void> {
    const ids = new Set(settled.map(({ event_id }) => event_id));
    this.events = (this.events ?? []).filter(({ event_id }) => !ids.has(event_id));
    await this.store();
  }

  /** Removes what the account did: the next one's token must not tell it. What happened before a sign-in stays. */
  async forgetAccount(): Promise<void> {
    if (!this.events) await this.read();
    this.events = (this.events ?? []).filter(({ payload }) => !payload?.user_id);
    await this.store();
  }

  /** Empties the queue in memory; `store` then empties the stored one. */
  clear(): void {
    this.events = [];
  }

  /**
   * Stores the queue as it is when its turn comes: a write that hasn't begun takes later changes along. What can't
   * be stored now is stored with the next change, and sent all the same.
   */
  async store(): Promise<void> {
    this.waitingWrite ??= this.writeInOrder(() => {
      this.waitingWrite = null;
      return storage.setString(QUEUE_KEY, JSON.stringify(this.events ?? []));
    });
    await this.waitingWrite.catch(() => undefined);
  }
}

const MAX_QUEUED_EVENTS = 300;
const KEPT_LONGEST = /^(first|trial|purchase|subscription)_/;

/** Makes room at the expense of the oldest events that no purchase depends on. */
function trimQueue(queue: AnalyticsEvent[]): void {
  while (queue.length > MAX_QUEUED_EVENTS) {
    const index = queue.findIndex(({ event_type }) => !KEPT_LONGEST.test(event_type));
    queue.splice(Math.max(0, index), 1);
  }
}

/** The queue as it was stored; what can't be read is no event. */
function parseQueue(text: string | null): AnalyticsEvent[] {
  return parseList<Partial<AnalyticsEvent> | null>(text).slice(-MAX_QUEUED_EVENTS).filter(isEvent);
}

function isEvent(value: Partial<AnalyticsEvent> | null): value is AnalyticsEvent {
  return typeof value?.event_id === 'string' && typeof value.event_type === 'string';
}
