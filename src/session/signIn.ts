/*
 * Exchanges an e-mail code, a social identity token or an account token for a running session and
 * tells analytics how it went. The e-mail and social ways pass the backend's answer to
 * `enterSession`; `login` writes storage and store itself, in an order that lets it notice when
 * another account takes over meanwhile. A refused answer and an error thrown during the exchange
 * both come back as a result, so callers read the returned value instead of catching.
 */
import { enterSession } from './enterSession';
import type { SignInAnswer } from '@/api/endpoints/signIn';
import { writeFlag } from '@/core/flags';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { normalizeSubscription } from '@/core/subscriptionRecord';
import { normalizeUser } from '@/core/userRecord';
import { messageOf } from '@/tools/thrown';
import { removeEach } from './removeEach';
import { entryRole } from './roles';
import type { Session } from './session';
import { classifyEmailLoginError } from './signInErrors';
import type { SessionActions } from './types';

export type SignIn = Pick<SessionActions, 'login' | 'loginWithEmail' | 'loginWithSocial'>;

export function signIn(session: Session): SignIn {
  const { api, analytics } = session.services;

  // `isFault` separates a thrown error, reported with severity `error`, from a refusal by the
  // backend, which is a `warning`.
  function reportFailure(
    method: string,
    reason: string | undefined,
    errorCode: string,
    isFault = false,
  ): void {
    analytics.trackNow(
      'auth_failed',
      { method, reason },
      { status: 'failed', errorCode, severity: isFault ? 'error' : 'warning' },
    );
  }

  function reportSuccess(method: string, { user, role }: SignInAnswer): void {
    analytics.trackNow('auth_succeeded', { method, user_id: user?.id, role }, { status: 'success' });
  }

  // Success is reported after `enterSession` has resolved. If that throws, the caller's `catch`
  // reports a failure instead, so one attempt doesn't count as both.
  async function enter(method: string, answer: SignInAnswer): Promise<void> {
    await enterSession(session, answer);
    reportSuccess(method, answer);
  }

  return {
    async loginWithEmail(email, code) {
      analytics.trackNow('auth_started', { method: 'email' });
      try {
        const answer = await api.authEmailVerify(email, code);
        if (!answer.success) {
          const errorCode = classifyEmailLoginError(answer);
          // The reason is the kind that the screen shows, while the backend's own code is kept
          // beside it: `RATE_LIMITED` gives the reason `rate_limited` and the error code
          // `RATE_LIMITED`.
          reportFailure('email', errorCode, answer.errorCode ?? 'EMAIL_AUTH_FAILED');
          return { ok: false, errorCode };
        }
        await enter('email', answer.data);
        return { ok: true };
      } catch (error) {
        reportFailure('email', messageOf(error), 'EMAIL_AUTH_THROW', true);
        return { ok: false, errorCode: 'unknown' };
      }
    },

    async loginWithSocial(provider, identityToken, email, name) {
      analytics.trackNow('auth_started', { method: provider });
      try {
        const answer = await api.authSocial(provider, identityToken, email, name);
        if (!answer.success) {
          reportFailure(provider, answer.error, answer.errorCode ?? 'SOCIAL_AUTH_FAILED');
          return false;
        }
        await enter(provider, answer.data);
        return true;
      } catch (error) {
        reportFailure(provider, messageOf(error), 'SOCIAL_AUTH_THROW', true);
        return false;
      }
    },

    async login(token) {
      let same = session.sameAccount();
      session.set({ isLoading: true });
      analytics.trackNow('auth_started', { method: 'token' });
      try {
        const answer = await api.authenticateWithToken(token);
        if (!answer.success) {
          reportFailure('token', answer.error, answer.errorCode ?? 'AUTH_FAILED');
          return false;
        }
        // The account may have changed during the request; the answer is then dropped before it
        // touches storage.
        if (!same()) return false;
        // This outdates checks captured earlier, `same` included, so it is captured anew. With the
        // old one, the check after the writes would give up on this very sign-in.
        storage.invalidateSession();
        same = session.sameAccount();
        const user = normalizeUser(answer.data.user);
        const role = entryRole(answer.data.role, false);
        // Storage is written before the store says `isAuthenticated`. If a write fails, the
        // `catch` below is reached with the store not yet naming the new user.
        await Promise.all([
          writeFlag(APP_STORAGE_KEYS.guestMode, false),
          storage.setString(APP_STORAGE_KEYS.userRole, role),
          removeEach([
            APP_STORAGE_KEYS.trialStart,
            APP_STORAGE_KEYS.identityPending,
            APP_STORAGE_KEYS.unfinishedSignIn,
          ]),
        ]);
        const subscription = normalizeSubscription(answer.data.subscription);
        await session.applySubscriptionToState(subscription, { isAnswer: true });
        if (!same()) return false;
        const account = { user, subscription, userRole: role, isGuestMode: false };
        // Takes the account as an argument because the store doesn't hold it until the next
        // statement.
        session.checkSlotAtSignIn(account);
        session.set({ ...account, deviceLimitBlocker: null, isAuthenticated: true });
        session.scheduleMeRefresh();
        reportSuccess('token', { ...answer.data, role });
        return true;
      } catch (error) {
        reportFailure('token', messageOf(error), 'AUTH_THROW', true);
        return false;
      } finally {
        // Runs after the early returns too, so that no outcome leaves the `isLoading` from above
        // switched on.
        session.set({ isLoading: false, authHydrating: false });
      }
    },
  };
}
