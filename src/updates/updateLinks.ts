import { APP_STORE_URL, UPDATE_ORIGIN } from '@/core/config';
import { APPLICATION_ID } from '@/core/constants';
import { isGooglePlayBuild } from '@/core/paymentPolicy';
import { stringFrom } from '@/tools/jsonRecord';
import { PACKAGE_FILE } from './releases';

type StorePlatform = 'ios' | 'android';

/** Where an update is when the service names no place. */
export const DEFAULT_UPDATE_URLS: Readonly<Record<StorePlatform, string>> = { ios: '', android: '' };

const PLAY_PAGE = `https://play.google.com/store/apps/details?id=${APPLICATION_ID}`;

/** The link to open for an update, or null when there is none that may be opened. */
export function safeUpdateUrl(url: string | null | undefined, platform: string): string | null {
  if (platform !== 'ios' && platform !== 'android') return null;
  if (platform === 'android' && isGooglePlayBuild) return PLAY_PAGE;
  const fallback = DEFAULT_UPDATE_URLS[platform] || null;
  const link = stringFrom(url) ?? '';
  // By patterns: the device's own URL class takes addresses apart less strictly than what opens them.
  const [, origin, path] = /^([a-z][a-z0-9+.-]*:\/\/[^/?#]*)(.*)$/i.exec(link) ?? [];
  if (origin === undefined || path === undefined) return fallback;
  if (platform === 'ios') return isAppStorePage(link) ? link : fallback;
  const home = `https://${UPDATE_HOST}`;
  return origin.toLowerCase() === home && PACKAGE_PATH.test(path) ? home + path : null;
}

const UPDATE_HOST = UPDATE_ORIGIN.replace(/^[a-z]+:\/\/|:\d+$/gi, '').toLowerCase();
const PACKAGE_PATH = new RegExp(`^/android/${PACKAGE_FILE}$`);

function isAppStorePage(link: string): boolean {
  const id = /\bid(\d+)\/?$/.exec(APP_STORE_URL)?.[1];
  const page = /^(?:https|itms-apps):\/\/(?:apps|itunes)\.apple\.com\/(?:[^?#]*\/)?id(\d+)\/?$/i.exec(link);
  return id !== undefined && page?.[1] === id;
}
