/*
 * Opens, renews and ends sessions, keeping them in the shared state. A sign-in stores a session
 * and issues a short-lived access token for it; a refresh finds the session by its refresh token,
 * replaces that token and issues another access token. Each access token is also recorded in the
 * state, which is why clearing the record is enough to expire them all.
 */
import { createHmac, randomBytes } from 'node:crypto';
import { accountSessionOf, subscriptionRecord, userRecord } from './records';
import { Refusal } from './http';
import { Account, BackendState, hex, Session } from './state';

const signingKey = randomBytes(32);

/** Signs an installation in: a new session with its first pair of tokens. */
export function openSession(
  state: BackendState,
  account: Account,
  role: Session['role'],
  installationId: string,
) {
  const session: Session = {
    id: hex(32),
    accountId: account.id,
    role,
    installationId,
    refreshToken: hex(64),
    previous: null,
  };
  state.sessions.set(session.id, session);
  return { session, accessToken: issueAccessToken(state, session) };
}

/** The answer of every sign-in. */
export function sessionAnswer(
  state: BackendState,
  account: Account,
  role: Session['role'],
  installationId: string,
) {
  const { session, accessToken } = openSession(state, account, role, installationId);
  return {
    accessToken,
    refreshToken: session.refreshToken,
    user: userRecord(account, session),
    subscription: subscriptionRecord(account),
    role,
    accountSession: accountSessionOf(session),
  };
}

/**
 * Finds the session by its current or its previous refresh token, and throws a 401 refusal if
 * neither fits or refreshing is switched off.
 */
export function refreshSession(state: BackendState, refreshToken: string) {
  if (state.control.refuseRefresh) throw new Refusal(401, 'refresh_refused', 'Войдите снова');
  const moment = Date.now();
  for (const session of state.sessions.values()) {
    if (session.refreshToken === refreshToken) {
      // Must be noted before the token is overwritten. Just one former token is kept, so the one
      // before it stops working at this point, whatever grace it had left.
      session.previous = {
        token: session.refreshToken,
        until: moment + state.control.refreshGraceSeconds * 1000,
      };
      session.refreshToken = hex(64);
      return { accessToken: issueAccessToken(state, session), refreshToken: session.refreshToken };
    }
    // A client that lost the last answer asks again with the old token. It gets the current
    // refresh token, not a new one, so repeating the request doesn't push the token forward.
    if (session.previous?.token === refreshToken && session.previous.until > moment) {
      return { accessToken: issueAccessToken(state, session), refreshToken: session.refreshToken };
    }
  }
  throw new Refusal(401, 'refresh_invalid', 'Войдите снова');
}

export function closeSession(state: BackendState, session: Session): void {
  state.sessions.delete(session.id);
}

/** Every access token is refused from now on; refresh tokens stay good. */
export function expireAccessTokens(state: BackendState): void {
  state.accessTokens.clear();
}

function issueAccessToken(state: BackendState, session: Session): string {
  const issuedAt = Math.floor(Date.now() / 1000);
  const expiresAt = issuedAt + state.control.accessTokenSeconds;
  const head = encode({ alg: 'HS256', typ: 'JWT' });
  // Times are in whole seconds here, as JWT has them, but the state keeps milliseconds: issued at
  // 1000 with 900 s to live, exp is 1900 and the record says 1,900,000. The random jti keeps two
  // tokens of one session from being equal within the same second.
  const payload = encode({
    sub: session.accountId,
    sid: session.id,
    iat: issuedAt,
    exp: expiresAt,
    jti: hex(16),
  });
  const signature = createHmac('sha256', signingKey).update(`${head}.${payload}`).digest('base64url');
  const token = `${head}.${payload}.${signature}`;
  state.accessTokens.set(token, { sessionId: session.id, expiresAt: expiresAt * 1000 });
  return token;
}

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');
