/*
 * Signs in through Telegram or links Telegram to the present account. `startTelegramLinking`
 * obtains a token, opens Telegram with it and polls the backend until the token is linked, refused
 * or out of time; `linkTelegramAccount` takes a token that arrives by deep link. The two share the
 * stored `telegramAuthMode`, which the first writes and the second reads to choose between
 * converting the account and signing in. Polls give up quietly once the session they began in is
 * over.
 */
import { enterSession } from './enterSession';
import { TELEGRAM_BOT_USERNAME } from '@/core/config';
import { writeFlag } from '@/core/flags';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { onReturn } from '@/platform/appState/onReturn';
import { links } from '@/platform/links';
import { messageOf } from '@/tools/thrown';
import { removeEach } from './removeEach';
import { entryRole } from './roles';
import type { Session } from './session';
import type { SessionActions, TelegramLinkOptions } from './types';

const POLL_MS = 2500;
/**
 * At 2500 ms a wait this allows about 48 timed questions. Slow answers lower the number, and
 * returns to the app can add to it.
 */
const POLL_LIMIT_MS = 120_000;
const MIN_TOKEN_LENGTH = 10;

export type TelegramOperations = Pick<SessionActions, 'startTelegramLinking' | 'linkTelegramAccount'>;

export function telegram(session: Session): TelegramOperations {
  const { api, analytics } = session.services;
  // Number of the latest login poll; an older poll compares its own number with it and stops.
  let loginPolls = 0;

  // Returns `false` so that a caller can report and end in one statement; `succeed` does the same
  // with `true`.
  function fail(properties: Record<string, unknown>, errorCode: string, severity = 'warning'): false {
    analytics.trackNow(
      'auth_failed',
      { method: 'telegram', ...properties },
      { status: 'failed', errorCode, severity },
    );
    return false;
  }

  function succeed(properties: Record<string, unknown> = {}): true {
    analytics.trackNow('auth_succeeded', { method: 'telegram', ...properties }, { status: 'success' });
    return true;
  }

  async function logIn(): Promise<boolean> {
    const answer = await api.getTelegramLinkToken();
    // A refusal and an answer without a token both end up undefined here and are reported alike.
    const token = answer.success ? answer.data.link_token : undefined;
    if (!token) {
      return fail({ stage: 'link_token', reason: answer.error }, 'TELEGRAM_LINK_TOKEN_FAILED');
    }
    const url = `https://t.me/${TELEGRAM_BOT_USERNAME}?start=${encodeURIComponent(`auth_${token}`)}`;
    if (!(await links.canOpenURL(url))) return fail({ stage: 'open_url' }, 'TELEGRAM_OPEN_FAILED');
    await links.openURL(url);
    return pollTelegramLoginStatus(token);
  }

  async function link({ onTaken, onOpen, awaited }: TelegramLinkOptions): Promise<boolean> {
    // A linking begun earlier is taken up again by its token: nothing is created or opened, only
    // the polling resumes.
    if (awaited) return pollTelegramLinkStatus(awaited, onTaken);
    const answer = await api.createTelegramLink();
    if (!answer.success) {
      return fail({ stage: 'link_create', reason: answer.error }, 'TELEGRAM_LINK_CREATE_FAILED');
    }
    const { status, token, url } = answer.data;
    // The backend may know the link already; then there is no reason to leave the app.
    if (status === 'linked') {
      await storage.remove(APP_STORAGE_KEYS.identityPending);
      return true;
    }
    if (!token || !url) return false;
    if (!(await links.canOpenURL(url))) return fail({ stage: 'open_url' }, 'TELEGRAM_OPEN_FAILED');
    // Comes before Telegram opens, so the caller holds the token before the user leaves the app
    // and can hand it back later as `awaited`.
    onOpen?.(token);
    await links.openURL(url);
    return pollTelegramLinkStatus(token, onTaken);
  }

  function pollTelegramLoginStatus(linkToken: string): Promise<boolean> {
    // Starting a second login makes `loginPolls` 2, so the poll that holds 1 ends with `false` at
    // its next check.
    const poll = ++loginPolls;
    const isSameSession = storage.sameSession();
    return pollUntilAnswered({
      isCurrent: () => poll === loginPolls && isSameSession(),
      onTimeout: () => fail({ stage: 'login_status', reason: 'timeout' }, 'TELEGRAM_LOGIN_TIMEOUT'),
      async ask(isCurrent) {
        const answer = await api.getTelegramLoginStatus(linkToken);
        // Repeated after the request, because an answer for an abandoned poll must not enter a
        // session.
        if (!isCurrent()) return false;
        // A failed request isn't an outcome: null keeps the poll asking until the deadline.
        if (!answer.success) return null;
        const { status, accessToken } = answer.data;
        if (status === 'expired') {
          return fail({ stage: 'login_status', reason: 'expired' }, 'TELEGRAM_LOGIN_EXPIRED');
        }
        if (status !== 'linked' || !accessToken) return null;
        // This raises the session epoch, so from here on `isCurrent` would call the poll outdated.
        await enterSession(session, answer.data);
        await removeEach([APP_STORAGE_KEYS.identityPending, APP_STORAGE_KEYS.telegramAuthMode]);
        return succeed();
      },
    });
  }

  function pollTelegramLinkStatus(token: string, onTaken?: () => void): Promise<boolean> {
    const isSameSession = storage.sameSession();
    return pollUntilAnswered({
      isCurrent: isSameSession,
      onTimeout: () => fail({ stage: 'link_status', reason: 'timeout' }, 'TELEGRAM_LINK_TIMEOUT'),
      async ask(isCurrent) {
        const answer = await api.getTelegramLinkStatus(token);
        if (!isCurrent()) return false;
        if (!answer.success) return null;
        const { status, accessToken, refreshToken } = answer.data;
        if (status === 'conflict') onTaken?.();
        if (status === 'expired' || status === 'conflict') {
          const errorCode = status === 'expired' ? 'TELEGRAM_LINK_EXPIRED' : 'TELEGRAM_ALREADY_LINKED';
          return fail({ stage: 'link_status', reason: status }, errorCode);
        }
        if (status !== 'linked') return null;
        // The account stays the same and only gets new tokens, so nothing is wiped.
        if (accessToken) {
          // Without a new refresh token the stored one stays.
          await Promise.all([
            storage.setAuthToken(accessToken),
            refreshToken ? storage.setRefreshToken(refreshToken) : undefined,
          ]);
        }
        await storage.remove(APP_STORAGE_KEYS.identityPending);
        const me = await api.getMobileMe();
        // Fetching the profile took time as well; data of the former account must not be applied
        // to another.
        if (!isCurrent()) return false;
        // The link stands even if the profile can't be fetched, so success is reported either way.
        if (me.success) await session.applyMobileMeByUser(me.data);
        return succeed();
      },
    });
  }

  return {
    async startTelegramLinking(mode = 'login', options = {}) {
      analytics.trackNow('auth_started', { method: 'telegram' });
      try {
        // Written before Telegram opens, since the deep link may come back at any time after that
        // and `linkTelegramAccount` then needs the mode.
        await Promise.all([
          writeFlag(APP_STORAGE_KEYS.identityPending, true),
          storage.setString(APP_STORAGE_KEYS.telegramAuthMode, mode),
        ]);
        // The `await` keeps a rejection inside this `try`; returning the bare promise would bypass
        // the `catch`.
        return await (mode === 'link' ? link(options) : logIn());
      } catch (error) {
        return fail({ stage: 'start', reason: messageOf(error) }, 'TELEGRAM_AUTH_THROW', 'error');
      }
    },

    async linkTelegramAccount(token) {
      analytics.trackNow('auth_started', { method: 'telegram', stage: 'deep_link' });
      // A token of 9 characters is turned down here without a request; one of 10 goes to the
      // backend.
      if (!token || token.length < MIN_TOKEN_LENGTH) {
        return fail({ stage: 'deep_link' }, 'INVALID_TOKEN_FORMAT');
      }
      try {
        const mode = await storage.getString(APP_STORAGE_KEYS.telegramAuthMode);
        // The mode outlives its procedure; without a session there is nothing to convert.
        const converts = mode === 'link' && Boolean(await storage.getAuthToken());
        const answer = await (converts ? api.convertAppUser(token) : api.authenticateWithToken(token));
        if (!answer.success) {
          return answer.error ? fail({ reason: answer.error }, 'TELEGRAM_AUTH_FAILED') : false;
        }
        const { user, role } = answer.data;
        await enterSession(session, answer.data);
        succeed({ user_id: user?.id, role: entryRole(role, false) });
        // Cleared after success only, so that another try after a failure still finds the mode and
        // converts rather than signs in.
        await removeEach([APP_STORAGE_KEYS.pendingTrialAfterAuth, APP_STORAGE_KEYS.telegramAuthMode]);
        return true;
      } catch (error) {
        fail({ reason: messageOf(error) }, 'TELEGRAM_AUTH_THROW', 'error');
        // Unlike `startTelegramLinking`, this passes the error on after reporting it, so callers
        // have to catch.
        throw error;
      }
    },
  };
}

interface Poll {
  isCurrent(): boolean;
  /** The outcome, or null to go on asking. */
  ask(isCurrent: () => boolean): Promise<boolean | null>;
  onTimeout(): boolean;
}

/**
 * Waits first and asks afterwards, one question at a time. The deadline is tested before each
 * wait, so the last question may fall slightly behind it.
 */
async function pollUntilAnswered({ isCurrent, ask, onTimeout }: Poll): Promise<boolean> {
  const deadline = Date.now() + POLL_LIMIT_MS;
  // Replaced by each wait. While a question is under way it still belongs to the finished wait, so
  // a call then changes nothing.
  let endWait: () => void = () => undefined;
  // Asks at once when the user comes back from Telegram: the answer is there then.
  const unsubscribe = onReturn(() => endWait());
  try {
    while (Date.now() < deadline) {
      await new Promise<void>((resolve) => {
        const timer = setTimeout(resolve, POLL_MS);
        endWait = () => {
          clearTimeout(timer);
          resolve();
        };
      });
      // Checked after the wait, so an outdated poll sends no further request.
      if (!isCurrent()) return false;
      const outcome = await ask(isCurrent);
      if (outcome !== null) return outcome;
    }
    // An outdated poll ends without reporting a timeout.
    return isCurrent() && onTimeout();
  } finally {
    // Needed on each way out, errors included; otherwise the listener would outlive the poll.
    unsubscribe();
  }
}
