import type { User } from '@/core/records';
import type { SessionActions } from './types';

/** What every kind of sign-in brings, as the backend sent it. */
export interface SessionGrantAnswer {
  accessToken?: string | null;
  refreshToken?: string;
  user?: unknown;
  subscription?: unknown;
  role?: string;
}

export function enterSession(
  session: Pick<SessionActions, 'signInWithBackendSession'>,
  { accessToken, refreshToken, user, subscription, role }: SessionGrantAnswer,
): Promise<void> {
  return session.signInWithBackendSession(accessToken, user as User | null | undefined, subscription, {
    guestMode: false,
    role,
    refreshToken,
  });
}
