const PUBLIC_PATHS = [
  '/app-config',
  '/app-user/register',
  '/app-user/telegram-link-token',
  '/app-user/telegram-login-status',
  '/auth/telegram',
  '/auth/refresh',
  '/auth/email/',
  '/auth/social/',
  '/auth/subscription-link',
  '/device-invites/claim',
  '/plans',
  '/trust',
  '/social-proof',
  '/gifts/preview',
];
const PUBLIC_PATTERN = /^\/(?:devices\/register\/?(?:$|[?#])|tv-pairing\/(?:start|poll)\/)/;

/** Paths that go out without the token, and whose 401 says nothing about the session. */
export function isPublicEndpoint(path: string): boolean {
  return PUBLIC_PATHS.some((start) => path.startsWith(start)) || PUBLIC_PATTERN.test(path);
}

/** Public paths that still carry the token when there is one. */
export function isOptionalAuthEndpoint(path: string): boolean {
  return /^\/plans\/?(?:$|[?#])/.test(path);
}

/** Background reports must never end a session. */
export function isReportingEndpoint(path: string): boolean {
  return path.startsWith('/analytics/events') || path.startsWith('/diagnostics/reports');
}
