/** What the build's environment may set; a missing setting is the empty text. */
export type BuildSettings = Record<
  | 'API_BASE_URL'
  | 'API_FALLBACK_URL'
  | 'WEB_ORIGIN'
  | 'TELEGRAM_BOT_USERNAME'
  | 'SUPPORT_TELEGRAM'
  | 'SUPPORT_EMAIL'
  | 'CONTACT_EMAIL'
  | 'APP_STORE_URL'
  | 'UPDATE_ORIGIN'
  | 'SENTRY_DSN'
  | 'APPMETRICA_API_KEY'
  | 'APP_ENV'
  | 'BUILD_NUMBER',
  string
>;
