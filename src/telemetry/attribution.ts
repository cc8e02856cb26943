import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { apiService } from '@/api/apiService';
import { parseRecord } from '@/tools/jsonRecord';
import { createSerialChain } from '@/tools/serialChain';
import { storage } from '@/core/storage';
import { installReferrer } from '@/platform/installReferrer';
import { HALF_CHARACTERS } from '@/tools/halfCharacters';

const PENDING_KEY = APP_STORAGE_KEYS.installAttributionPending;
const SENT_KEY = APP_STORAGE_KEYS.installAttributionSent;

const FIELDS = ['source', 'medium', 'campaign', 'content', 'term'] as const;
type Campaign = Record<(typeof FIELDS)[number], string>;

/** Where this installation came from. It names no device and no user. */
export interface InstallAttribution extends Campaign {
  /** The fields as a link would carry them. */
  raw: string;
  platform: 'android';
}

const MAX_FIELD = 200;
const MAX_RAW = 500;
const MAX_START_PARAMETER = 100;

/** A link that arrives during a delivery has to see whether it succeeds. */
const inOrder = createSerialChain();

/** Keeps the attribution of the first link that carries one. */
export function rememberAttribution(link: string): Promise<void> {
  return inOrder(async () => {
    const attribution = parseAttribution(link);
    if (!attribution || (await storage.getString(SENT_KEY)) || (await readPending())) return;
    await storage.setString(PENDING_KEY, JSON.stringify(attribution));
  }).catch(() => undefined);
}

/** Tells the backend once per installation; true when it has accepted the attribution in this call. */
export function flushAttribution(): Promise<boolean> {
  return inOrder(async () => {
    if (await storage.getString(SENT_KEY)) return false;
    const attribution = (await readPending()) ?? (await readReferrer());
    if (!attribution) return false;
    const { success } = await apiService.reportInstallAttribution(attribution);
    if (!success) return false;
    await storage.setString(SENT_KEY, 'true');
    await storage.remove(PENDING_KEY);
    return true;
  }).catch(() => false);
}

/** Reads a link, or a text that is a query as a whole; null when it tells nothing. */
export function parseAttribution(text: string): InstallAttribution | null {
  const [link = ''] = text.trim().split('#', 1);
  const values = parseQuery(link.slice(link.indexOf('?') + 1));
  const campaign = Object.fromEntries(FIELDS.map((field) => [field, values.get(`utm_${field}`) ?? '']));
  if (Object.values(campaign).some(Boolean)) return clean(campaign);
  const start = values.get('start') || values.get('tgstart');
  return start ? clean({ source: 'telegram_bot', campaign: start }) : null;
}

function parseQuery(query: string): Map<string, string> {
  const values = new Map<string, string>();
  for (const pair of query.split('&')) {
    const equals = pair.indexOf('=');
    if (equals > 0) values.set(pair.slice(0, equals), decode(pair.slice(equals + 1)));
  }
  return values;
}

function decode(value: string): string {
  try {
    return decodeURIComponent(value.replaceAll('+', ' '));
  } catch {
    return value;
  }
}

function clean(record: Record<string, unknown>): InstallAttribution {
  const campaign = Object.fromEntries(FIELDS.map((field) => [field, shortText(record[field])])) as Campaign;
  if (campaign.source === 'telegram_bot') campaign.campaign = botCampaign(campaign.campaign);
  const raw = FIELDS.filter((field) => campaign[field])
    .map((field) => `utm_${field}=${encodeURIComponent(campaign[field])}`)
    .join('&');
  return { ...campaign, raw: raw.slice(0, MAX_RAW), platform: 'android' };
}

const PERSONAL_START = /^(?:(?:auth|login|link|invite|gift|payment|code|token)(?:[_:=/-]|$)|\d+$)/i;

/** Start parameters that sign somebody in, or carry a gift or a number, stay on the device. */
function botCampaign(start: string): string {
  return PERSONAL_START.test(start) ? 'bot_start' : wellFormed(start.slice(0, MAX_START_PARAMETER));
}

function shortText(value: unknown): string {
  return typeof value === 'string' ? wellFormed(value.slice(0, MAX_FIELD)) : '';
}

function wellFormed(text: string): string {
  return text.replace(HALF_CHARACTERS, '');
}

/** Removes a record that can't be read: it would be in the way of every later one. */
async function readPending(): Promise<InstallAttribution | null> {
  const text = await storage.getString(PENDING_KEY);
  if (!text) return null;
  const record = parseRecord(text);
  const attribution = record && clean(record);
  if (attribution?.raw) return attribution;
  await storage.remove(PENDING_KEY);
  return null;
}

async function readReferrer(): Promise<InstallAttribution | null> {
  try {
    return parseAttribution(await installReferrer.read());
  } catch {
    return null;
  }
}
