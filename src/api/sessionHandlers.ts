/**
 * How the backend client reaches the session without knowing it.
 * The session fills both slots while it runs and empties them when it ends.
 */
export const sessionHandlers: {
  /** The session can't be continued: log out. Not awaited. */
  authErrorHandler: (() => unknown) | null;
  /** The backend refused to renew the session: sign out on this device only. Awaited. */
  authRefreshFailedHandler: (() => unknown) | null;
} = { authErrorHandler: null, authRefreshFailedHandler: null };

export function setAuthErrorHandler(handler: (() => unknown) | null): void {
  sessionHandlers.authErrorHandler = handler;
}

export function setAuthRefreshFailedHandler(handler: (() => unknown) | null): void {
  sessionHandlers.authRefreshFailedHandler = handler;
}
