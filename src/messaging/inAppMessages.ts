import { apiService } from '@/api/apiService';
import { parseValidDate } from '@/tools/dates';
import { asRecord, nonBlank, textOf, withoutAbsent, type JsonRecord } from '@/tools/jsonRecord';

/** Surfaces on the home page, in the order in which they stand there. */
export const PAGE_SURFACES = ['inline_banner', 'home_card'] as const;

/** Surfaces that cover the application. */
const MODAL_SURFACES = ['bottom_sheet', 'fullscreen'] as const;

export const IN_APP_SURFACES = ['toast', ...PAGE_SURFACES, ...MODAL_SURFACES] as const;

type InAppSurface = (typeof IN_APP_SURFACES)[number];

/** Surfaces inside the application. An `InAppSlot` draws them. */
export type SlotSurface = Exclude<InAppSurface, (typeof MODAL_SURFACES)[number]>;

/** One button of a message. */
export interface InAppAction {
  label: string;
  action?: string;
  target?: string;
  deep_link?: string;
}

/** A short notice that the service chose for the signed-in user. */
export interface InAppMessage {
  key: string;
  surface: InAppSurface;
  category: string;
  content: {
    /** An emoji or short text in the place of an icon. */
    icon: string;
    title: string;
    body: string;
    image_url: string;
    primary: InAppAction | null;
    secondary: InAppAction | null;
    dismissible: boolean;
  };
  surveyId: string | null;
  expiresAt: Date | null;
  /** How often it comes back is the service's decision, so this and the two below are only carried. */
  frequency: {
    max_shows: number;
    cooldown_hours: number;
    once_per_session: boolean;
    respect_global_cap: boolean;
  };
  trigger: JsonRecord;
  variant: string;
}

/** Null drops an item that can't be shown. */
export function normalizeInAppMessage(item: unknown): InAppMessage | null {
  const record = asRecord(item);
  const content = asRecord(record?.content) ?? {};
  const frequency = asRecord(record?.frequency) ?? {};
  const key = textOf(record?.key) || textOf(record?.id);
  const surface = IN_APP_SURFACES.find((one) => one === textOf(record?.surface));
  const [title, body] = [textOf(content.title), textOf(content.body)];
  if (!record || !key || !surface || (!title && !body)) return null;
  return {
    key,
    surface,
    category: textOf(record.category) || 'marketing',
    content: {
      icon: textOf(content.icon),
      title,
      body,
      image_url: textOf(content.image_url),
      primary: actionOf(content.primary),
      secondary: actionOf(content.secondary),
      dismissible: content.dismissible !== false,
    },
    surveyId: textOf(record.survey_id) || null,
    expiresAt: parseValidDate(record.expires_at),
    frequency: {
      max_shows: Number(frequency.max_shows) || 0,
      cooldown_hours: Number(frequency.cooldown_hours) || 0,
      once_per_session: frequency.once_per_session === true,
      respect_global_cap: frequency.respect_global_cap !== false,
    },
    trigger: asRecord(record.trigger) ?? {},
    variant: textOf(record.variant),
  };
}

/** The kind, target and link stand beside the label or in an `action` of their own, which counts more. */
function actionOf(value: unknown): InAppAction | null {
  const record = asRecord(value);
  const label = nonBlank(record?.label);
  if (!label) return null;
  const nested = asRecord(record?.action);
  return withoutAbsent({
    label,
    action: nonBlank(nested?.action) ?? nonBlank(nested?.type) ?? nonBlank(record?.action),
    target: nonBlank(nested?.target) ?? nonBlank(record?.target),
    deep_link: nonBlank(nested?.deep_link) ?? nonBlank(record?.deep_link),
  });
}

/** In the service's order, which is also the order of importance. Empty on any failure. */
export async function fetchInAppMessages(locale: string, key?: string): Promise<InAppMessage[]> {
  const answer = await apiService.getInAppMessages(locale, key);
  const items = answer.success ? asRecord(answer.data)?.messages : undefined;
  if (!Array.isArray(items)) return [];
  return items
    .map(normalizeInAppMessage)
    .filter((message): message is InAppMessage => message !== null && !isMessageExpired(message));
}

export async function fetchInAppMessageByKey(locale: string, key: string): Promise<InAppMessage | null> {
  return (await fetchInAppMessages(locale, key)).find((message) => message.key === key) ?? null;
}

export function isMessageExpired({ expiresAt }: InAppMessage, now = Date.now()): boolean {
  return expiresAt !== null && expiresAt.getTime() <= now;
}

/** True when the service knows it. */
export async function reportInAppEvent(
  key: string,
  event: 'shown' | 'dismissed' | 'clicked',
): Promise<boolean> {
  return (await apiService.postInAppEvent(key, event)).success;
}

export function isModal({ surface }: InAppMessage): boolean {
  return MODAL_SURFACES.some((one) => one === surface);
}

export type DismissalPrefix = 'survey' | 'in_app';

/** How the engagement host remembers what the user has closed. */
export const dismissalKey = (prefix: DismissalPrefix, key: string) => `${prefix}:${key}`;

export function withoutDismissed<T extends { key: string }>(
  items: readonly T[],
  dismissed: ReadonlySet<string>,
  prefix: DismissalPrefix,
): T[] {
  return items.filter(({ key }) => !dismissed.has(dismissalKey(prefix, key)));
}
