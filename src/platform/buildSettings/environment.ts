import type { BuildSettings } from './types';

/** The bundler puts the values in place of these exact expressions, so each has to be written out. */
export const buildSettings: BuildSettings = {
  API_BASE_URL: process.env.EXPO_PUBLIC_API_BASE_URL ?? '',
  API_FALLBACK_URL: process.env.EXPO_PUBLIC_API_FALLBACK_URL ?? '',
  WEB_ORIGIN: process.env.EXPO_PUBLIC_WEB_ORIGIN ?? '',
  TELEGRAM_BOT_USERNAME: process.env.EXPO_PUBLIC_TELEGRAM_BOT_USERNAME ?? '',
  SUPPORT_TELEGRAM: process.env.EXPO_PUBLIC_SUPPORT_TELEGRAM ?? '',
  SUPPORT_EMAIL: process.env.EXPO_PUBLIC_SUPPORT_EMAIL ?? '',
  CONTACT_EMAIL: process.env.EXPO_PUBLIC_CONTACT_EMAIL ?? '',
  APP_STORE_URL: process.env.EXPO_PUBLIC_APP_STORE_URL ?? '',
  UPDATE_ORIGIN: process.env.EXPO_PUBLIC_UPDATE_ORIGIN ?? '',
  SENTRY_DSN: process.env.EXPO_PUBLIC_SENTRY_DSN ?? '',
  APPMETRICA_API_KEY: process.env.EXPO_PUBLIC_APPMETRICA_API_KEY ?? '',
  APP_ENV: process.env.EXPO_PUBLIC_APP_ENV ?? '',
  BUILD_NUMBER: process.env.EXPO_PUBLIC_BUILD_NUMBER ?? '',
};
