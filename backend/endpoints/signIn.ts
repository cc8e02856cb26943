/*
 * Turns an e-mail code, a Telegram token or a social identity into a session, and attaches e-mail
 * and Telegram to existing accounts. The sign-in routes end in signIn, which picks or creates the
 * account; the binding routes start from the caller's account and may answer with a session of the
 * account that already holds the identity. Codes wait in state.emailCodes and links in
 * state.telegramLinks between the request that starts and the one that finishes. confirmInTelegram
 * settles a pending link, and the polling routes then hand out an answer kept on that link.
 */
import { randomInt, randomUUID } from 'node:crypto';
import type { FastifyInstance } from 'fastify';
import { Backend, bodyOf, callerOf, installationIdOf, ok, Refusal, requiredText, text } from '../http';
import { openSession, sessionAnswer } from '../sessions';
import { createAccount } from '../accounts';
import { planStatus } from '../plans';
import { Account, BackendState, EmailCode, hex } from '../state';
import { accountByEmail, emailIn, guestOf, isBound, refuseTakenEmail } from './account';

const MINUTE = 60_000;

/** Sign-in by e-mail, Telegram and platform identity, and adding such an identity to an account. */
export function signInEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.post('/auth/email/start/', async (request) => {
    const email = emailIn(bodyOf(request));
    // The key is the address itself, so a new request replaces the earlier code together with its
    // expiry and remaining attempts. Binding codes use a random challenge id as key and don't
    // collide with these.
    state.emailCodes.set(email, newCode(state, email, null));
    return ok({});
  });

  app.post('/auth/email/verify/', async (request) => {
    const body = bodyOf(request);
    const email = emailIn(body);
    useCode(state, email, text(body, 'code'));
    return ok(signIn(state, { email }, installationIdOf(request)));
  });

  app.post('/auth/email/complete/', async (request) => {
    const token = requiredText(bodyOf(request), 'token');
    // Codes aren't keyed by link token, hence the search through the entries. Codes with an
    // accountId were made for binding, and their link tokens must not open a session here.
    const found = [...state.emailCodes].find(([, code]) => code.linkToken === token && !code.accountId);
    if (!found || found[1].expiresAt <= Date.now()) {
      throw new Refusal(400, 'email_code_expired', 'Ссылка устарела. Запросите новую.');
    }
    // Removes the whole entry, so the link works once and the typed code sent with it is spent
    // too.
    state.emailCodes.delete(found[0]);
    return ok(signIn(state, { email: found[1].email }, installationIdOf(request)));
  });

  app.post('/auth/social/', async (request) => {
    const body = bodyOf(request);
    const provider = requiredText(body, 'provider');
    const subject = requiredText(body, 'identity_token');
    // The provider is part of the stored identity, so equal subjects from two providers stay
    // different accounts.
    const identity = { social: `${provider}:${subject}`, name: text(body, 'name') };
    return ok(signIn(state, identity, installationIdOf(request)));
  });

  app.post('/auth/email-bind/start/', async (request) => {
    const { account } = callerOf(state, request);
    const email = emailIn(bodyOf(request));
    const challengeId = randomUUID();
    state.emailCodes.set(challengeId, newCode(state, email, account.id));
    return ok({ challenge_id: challengeId });
  });

  app.post('/auth/email-bind/verify/', async (request) => {
    const { account, session } = callerOf(state, request);
    const body = bodyOf(request);
    const challengeId = requiredText(body, 'challenge_id');
    const { email, accountId } = useCode(state, challengeId, text(body, 'code'));
    // useCode has already removed the code by now, so a caller whose account has changed must
    // start the binding again.
    if (accountId !== account.id) throw new Refusal(403, 'account_changed', 'Аккаунт изменился');
    const holder = accountByEmail(state, email);
    // Whoever left a guest's account with paid time behind would have paid for nothing.
    const isLeft = !isBound(account) && planStatus(account.plan) !== 'paid';
    // A guest without paid time moves to the account that holds the address, and the guest account
    // is left unchanged. In the other cases the flow goes on to refuseTakenEmail, which must come
    // before the address is written to the account.
    if (holder && holder !== account && isLeft) {
      return ok({ ...sessionAnswer(state, holder, 'owner', session.installationId), switched_account: true });
    }
    refuseTakenEmail(state, email, account, 'code');
    if (!isBound(account)) account.name = nameIn(email);
    account.email = email;
    // An owner's session stays as it is, so no new tokens are sent.
    if (session.role === 'owner') return ok({ switched_account: false, emailVerified: true, email });
    // A guest whose account has got an identity is its owner from here on.
    return ok(sessionAnswer(state, account, 'owner', session.installationId));
  });

  app.post('/auth/telegram/', async (request) => {
    const telegramId = state.telegramTokens.get(text(bodyOf(request), 'token'));
    if (!telegramId) throw new Refusal(401, 'telegram_token_invalid', 'Ссылка из Telegram устарела');
    return ok(signIn(state, { telegramId }, installationIdOf(request)));
  });

  app.post('/app-user/convert/', async (request) => {
    const { account, session } = callerOf(state, request);
    const telegramId = state.telegramTokens.get(text(bodyOf(request), 'telegram_token'));
    if (!telegramId) throw new Refusal(400, 'telegram_token_invalid', 'Ссылка из Telegram устарела');
    const holder = holderOf(state, { telegramId });
    // A bound account can't be exchanged for the holder's. An unbound one passes this test, and
    // the caller gets an owner session of the holder's account below.
    if (holder && holder !== account && isBound(account)) {
      throw new Refusal(409, 'telegram_conflict', 'Этот Telegram уже привязан к другому аккаунту');
    }
    if (!holder) account.telegramId = telegramId;
    return ok(sessionAnswer(state, holder ?? account, 'owner', session.installationId));
  });

  // A null account marks a link for signing in; /web/telegram-link/ passes the caller's id to
  // attach Telegram to that account.
  app.post('/app-user/telegram-link-token/', async () => ok({ link_token: newTelegramLink(state, null) }));

  app.post('/app-user/telegram-login-status/', async (request) => {
    const link = state.telegramLinks.get(text(bodyOf(request), 'link_token'));
    if (!link || link.expiresAt <= Date.now()) return ok({ status: 'expired' });
    if (link.status !== 'linked' || !link.telegramId) return ok({ status: 'pending' });
    // The client polls this route, so the sign-in runs on the first poll after confirmation and
    // its answer is kept. Later polls repeat the same answer instead of signing in again.
    link.answer ??= signIn(state, { telegramId: link.telegramId }, installationIdOf(request));
    return ok({ status: 'linked', ...(link.answer as object) });
  });

  app.post('/web/telegram-link/', async (request) => {
    const { account } = callerOf(state, request);
    if (account.telegramId) return ok({ status: 'linked' });
    const token = newTelegramLink(state, account.id);
    // confirmInTelegram strips the "link_" prefix before it looks the token up, so the two must
    // change together.
    const url = `${request.protocol}://${request.host}/dev/telegram?start=link_${token}`;
    return ok({ status: 'pending', token, url });
  });

  app.post('/web/telegram-link/status/', async (request) => {
    const { account, session } = callerOf(state, request);
    const link = state.telegramLinks.get(text(bodyOf(request), 'token'));
    // A link of another account is reported just like an unknown or outdated one.
    if (!link || link.accountId !== account.id || link.expiresAt <= Date.now())
      return ok({ status: 'expired' });
    // Besides "pending" this passes on "conflict", which confirmInTelegram sets when the Telegram
    // identity belongs to another account.
    if (link.status !== 'linked') return ok({ status: link.status });
    if (!link.answer) {
      // Opened once per link: the token pair is stored in link.answer, and repeated polls return
      // that pair.
      const opened = openSession(state, account, 'owner', session.installationId);
      link.answer = { accessToken: opened.accessToken, refreshToken: opened.session.refreshToken };
    }
    return ok({ status: 'linked', ...(link.answer as object) });
  });
}

/** The user pressed "Start" in the bot: `start` is the payload of the link that led there. */
export function confirmInTelegram(state: BackendState, start: string, telegramId: string): boolean {
  // Both "auth_ab" and "link_ab" look up "ab"; a payload without a prefix is looked up as it
  // stands. False means an unknown or outdated link. A conflict still returns true, and the
  // outcome has to be read from link.status.
  const link = state.telegramLinks.get(start.replace(/^(auth|link)_/, ''));
  if (!link || link.expiresAt <= Date.now()) return false;
  const account = link.accountId ? state.accounts.get(link.accountId) : undefined;
  const holder = holderOf(state, { telegramId });
  link.telegramId = telegramId;
  // The holder was looked up before the account gets the id, so it shows who had it earlier. A
  // conflict needs a link with an account and a different holder; a sign-in link has no account
  // and becomes "linked".
  link.status = account && holder && holder !== account ? 'conflict' : 'linked';
  if (account && link.status === 'linked') account.telegramId = telegramId;
  return true;
}

/** A token as the bot's "back to the application" button carries it. */
export function newTelegramToken(state: BackendState, telegramId: string): string {
  const token = hex(32);
  state.telegramTokens.set(token, telegramId);
  return token;
}

/**
 * What a route knows about the person signing in. An account is matched by email, telegramId or
 * social; the name is just a suggestion for an account that isn't bound yet.
 */
interface Identity {
  email?: string;
  telegramId?: string;
  social?: string;
  name?: string;
}

/** Opens the account that has this identity. Else this installation's guest account gets it, or a new one. */
function signIn(state: BackendState, identity: Identity, installationId: string) {
  // Uses || and not ??, so an empty name falls through as well. Telegram sign-in brings neither
  // name nor e-mail and ends with user1000 to user9998, as the upper bound of randomInt is
  // exclusive.
  const name = identity.name || nameIn(identity.email) || `user${randomInt(1000, 9999)}`;
  // The order matters: an account that already has the identity wins over the guest account of
  // this installation, so one identity isn't written to a second account.
  const account = holderOf(state, identity) ?? guestOf(state, installationId) ?? createAccount(state, name);
  if (!isBound(account)) account.name = name;
  // Fills empty fields and leaves existing ones alone, so signing in with one identity doesn't
  // overwrite another.
  account.email ??= identity.email ?? null;
  account.telegramId ??= identity.telegramId ?? null;
  if (identity.social && !account.social.includes(identity.social)) account.social.push(identity.social);
  return sessionAnswer(state, account, 'owner', installationId);
}

const nameIn = (email = '') => email.split('@', 1)[0]!;

/**
 * Scans the accounts and returns the first that matches on any given field. Each comparison is
 * guarded by its own value, so a field missing from the identity can't match an account that lacks
 * it too.
 */
function holderOf(state: BackendState, { email, telegramId, social }: Identity): Account | undefined {
  return [...state.accounts.values()].find(
    (account) =>
      (email && account.email === email) ||
      (telegramId && account.telegramId === telegramId) ||
      (social && account.social.includes(social)),
  );
}

function newCode(state: BackendState, email: string, accountId: string | null): EmailCode {
  const expiresAt = Date.now() + 10 * MINUTE;
  return { email, code: state.control.emailCode, linkToken: hex(32), expiresAt, attemptsLeft: 5, accountId };
}

/**
 * Spends a code by its key and returns it, or throws. A wrong entry costs one of five attempts;
 * after the fifth the code counts as expired, even if the right one is entered next. Success
 * deletes it, so a code can't be used twice.
 */
function useCode(state: BackendState, id: string, entered: string): EmailCode {
  const sent = state.emailCodes.get(id);
  if (!sent || sent.expiresAt <= Date.now() || sent.attemptsLeft === 0) {
    throw new Refusal(400, 'email_code_expired', 'Код устарел. Запросите новый.');
  }
  if (sent.code !== entered) {
    sent.attemptsLeft -= 1;
    throw new Refusal(400, 'email_code_invalid', 'Неверный код');
  }
  state.emailCodes.delete(id);
  return sent;
}

/**
 * Stores a link that lives ten minutes and returns its token, which is also its key. The answer
 * stays null until the first poll after confirmation fills it.
 */
function newTelegramLink(state: BackendState, accountId: string | null): string {
  const token = hex(32);
  const expiresAt = Date.now() + 10 * MINUTE;
  state.telegramLinks.set(token, { status: 'pending', accountId, telegramId: null, expiresAt, answer: null });
  return token;
}
