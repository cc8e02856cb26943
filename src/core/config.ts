import { buildSettings } from '@/platform/buildSettings';
import { TELEGRAM_LINK_HOST } from '@/platform/links/types';
import { version } from '../../package.json';

const webOrigin = buildSettings.WEB_ORIGIN || 'https://corvath.example';
const supportHandle = buildSettings.SUPPORT_TELEGRAM || 'corvath_support';

export const API_BASE_URL = buildSettings.API_BASE_URL || webOrigin;
export const API_FALLBACK_URL = buildSettings.API_FALLBACK_URL || 'https://api.corvath.example';

export const TELEGRAM_BOT_USERNAME = buildSettings.TELEGRAM_BOT_USERNAME || 'corvath_bot';
export const SUPPORT_TELEGRAM_URL = `https://${TELEGRAM_LINK_HOST}/${supportHandle}`;

/** For whoever wants to write to the people behind the application; trouble with it goes to `supportEmail`. */
export const CONTACT_EMAIL = buildSettings.CONTACT_EMAIL || 'hello@corvath.example';

/** Where a device without the Play store finds the application. */
export const APP_STORE_URL = buildSettings.APP_STORE_URL || webOrigin;

/** Where packages of the application lie that no store delivers. */
export const UPDATE_ORIGIN = buildSettings.UPDATE_ORIGIN || webOrigin;

/** The payment provider's domain; its checkout pages lie on subdomains of it. */
export const YOOKASSA_DOMAIN = 'yookassa.ru';

/** Device limit of a subscription that states none. */
export const DEFAULT_MAX_DEVICES = 5;

export const APP_CONFIG = {
  maxDevices: DEFAULT_MAX_DEVICES,
  supportEmail: buildSettings.SUPPORT_EMAIL || 'support@corvath.example',
  supportTelegram: supportHandle,
  websiteUrl: webOrigin,
  privacyUrl: `${webOrigin}/privacy`,
  accountDeletionUrl: `${webOrigin}/account/delete`,
  termsUrl: `${webOrigin}/tos`,
} as const;

export const BUILD_ENV = {
  /** Empty keeps error monitoring off. */
  SENTRY_DSN: buildSettings.SENTRY_DSN,
  APPMETRICA_API_KEY: buildSettings.APPMETRICA_API_KEY,
  APP_ENV: buildSettings.APP_ENV || 'production',
  APP_VERSION: version,
  VERSION_NAME: version,
  BUILD_NUMBER: buildSettings.BUILD_NUMBER,
};

export function getAppVersion(): string {
  return BUILD_ENV.APP_VERSION || '1.0.0';
}
