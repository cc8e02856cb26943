/*
 * Keeps one account's notification preferences for a screen: loads them, shows a change at once
 * and puts the old values back if the service refuses it. Answers from the service pass through
 * normalizePreferences before they reach the store, so the screen can rely on complete
 * preferences. The setters share one save function, which drops a call made while another save
 * runs. Load and save both note the session before their request and ignore an answer that arrives
 * in another one.
 */
import { apiService } from '@/api/apiService';
import { storage } from '@/core/storage';
import type { NotificationCategory } from '@/messaging/pushPayload';
import { asRecord } from '@/tools/jsonRecord';
import { createStore } from '@/tools/store';

/** What the user wants to receive, as the service keeps it. */
export interface NotificationPreferences {
  push: Readonly<Record<NotificationCategory, boolean>>;
  quiet_hours: { enabled: boolean; from: string | null; to: string | null; tz: string };
  hide_content_on_lockscreen: boolean;
  enabled: boolean;
}

/**
 * Shown until the first load succeeds, and the result of normalizing anything that isn't an
 * object.
 */
export const DEFAULT_NOTIFICATION_PREFERENCES: NotificationPreferences = {
  push: { transactional: true, operational: true, behavioral: true, marketing: true },
  quiet_hours: { enabled: false, from: '22:00', to: '09:00', tz: 'Europe/Moscow' },
  hide_content_on_lockscreen: false,
  enabled: true,
};

/** Payments and access can't be switched off. */
export const EDITABLE_CATEGORIES = ['operational', 'behavioral', 'marketing'] as const;

type EditableCategory = (typeof EDITABLE_CATEGORIES)[number];

/**
 * Fills gaps field by field, so one missing or mistyped value doesn't discard the rest. Text in a
 * flag's place, such as 'true', counts as missing. Absent quiet hours get null for from and to,
 * not the default times; only the time zone falls back to the default, also when it is empty.
 */
export function normalizePreferences(value: unknown): NotificationPreferences {
  if (typeof value !== 'object' || value === null) return DEFAULT_NOTIFICATION_PREFERENCES;
  const record = asRecord(value) ?? {};
  const push = asRecord(record.push) ?? {};
  const quiet = asRecord(record.quiet_hours) ?? {};
  // Doubles as the fallback for the categories: { enabled: false } alone gives operational,
  // behavioral and marketing as false, while transactional stays true whatever the service sends.
  const enabled = flagOr(record.enabled, true);
  return {
    push: {
      transactional: true,
      operational: flagOr(push.operational, enabled),
      behavioral: flagOr(push.behavioral, enabled),
      marketing: flagOr(push.marketing, enabled),
    },
    quiet_hours: {
      enabled: flagOr(quiet.enabled, false),
      from: textOrNull(quiet.from),
      to: textOrNull(quiet.to),
      tz: textOrNull(quiet.tz) || DEFAULT_NOTIFICATION_PREFERENCES.quiet_hours.tz,
    },
    hide_content_on_lockscreen: flagOr(record.hide_content_on_lockscreen, false),
    enabled,
  };
}

interface Editing {
  phase: 'loading' | 'failed' | 'ready';
  shown: NotificationPreferences;
  isSaving: boolean;
  /** How the last save went; out of date while the next one runs. */
  notice: 'saved' | 'saveFailed' | null;
}

/** One account's preferences on the screen. Every switch is a request of its own, and one runs at a time. */
export function createPreferencesEditor() {
  const state = createStore<Editing>({
    phase: 'loading',
    shown: DEFAULT_NOTIFICATION_PREFERENCES,
    isSaving: false,
    notice: null,
  });
  const { patch } = state;

  // Takes the change twice: next is merged into what is shown, body is what the service gets.
  async function save(next: Partial<NotificationPreferences>, body: object): Promise<void> {
    const { isSaving, shown: before } = state.get();
    if (isSaving) return;
    const isSameSession = storage.sameSession();
    patch({ isSaving: true, shown: { ...before, ...next } });
    const answer = await apiService.updateNotificationPreferences(body);
    // The answer belongs to an earlier session and is not shown. The saving flag must still be
    // cleared, or each later save would return at once.
    if (!isSameSession()) return patch({ isSaving: false, notice: null });
    const isSaved = answer.success && Boolean(answer.data);
    // On success the service's version replaces the guess shown meanwhile. On failure the values
    // from before the press return.
    patch({
      isSaving: false,
      shown: isSaved ? normalizePreferences(answer.data) : before,
      notice: isSaved ? 'saved' : 'saveFailed',
    });
  }

  return {
    state,
    async load(): Promise<void> {
      patch({ phase: 'loading' });
      const isSameSession = storage.sameSession();
      const answer = await apiService.getNotificationPreferences();
      // Another session's answer is worth nothing, and leaves the user a way to ask again.
      if (isSameSession() && answer.success && answer.data) {
        patch({ phase: 'ready', shown: normalizePreferences(answer.data) });
      } else patch({ phase: 'failed' });
    },
    setCategory(category: EditableCategory, on: boolean): Promise<void> {
      const { push } = state.get().shown;
      // The merge in save is shallow, so the local part must carry the whole push record or the
      // other categories would vanish. The request needs only the changed one: for marketing off
      // it is { push: { marketing: false } }.
      return save({ push: { ...push, [category]: on } }, { push: { [category]: on } });
    },
    setQuietHours(enabled: boolean): Promise<void> {
      const { quiet_hours } = state.get().shown;
      // Copies the times and the zone for the same reason, and sends just the flag.
      return save({ quiet_hours: { ...quiet_hours, enabled } }, { quiet_hours: { enabled } });
    },
    setContentHidden(hidden: boolean): Promise<void> {
      const change = { hide_content_on_lockscreen: hidden };
      return save(change, change);
    },
  };
}

function flagOr(value: unknown, fallback: boolean): boolean {
  return typeof value === 'boolean' ? value : fallback;
}

function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}
