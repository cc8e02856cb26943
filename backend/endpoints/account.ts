/*
 * Registers guests, renews and ends sessions, and lets callers read and change their account.
 * Registration and refresh are the two routes that do without callerOf, as they are where a client
 * obtains its tokens. The exported helpers hold the rules on identity: what makes an account more
 * than a guest's, how an address is normalised, and when it counts as taken. Deletion is only
 * scheduled here, as a record on the account.
 */
import type { FastifyInstance } from 'fastify';
import { Backend, bodyOf, Caller, callerOf, ok, Refusal, requiredText, text } from '../http';
import { meRecord, userRecord } from '../records';
import { closeSession, openSession, refreshSession } from '../sessions';
import { createAccount, DeviceDetails, takeDeviceSlot } from '../accounts';
import { DAY, inFuture } from '../plans';
import { Account, BackendState, hex } from '../state';

/** The guest registration, the account itself, and the end of sessions and accounts. */
export function accountEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.post('/devices/register/', async (request) => {
    const body = bodyOf(request);
    const installationId = requiredText(body, 'device_key');
    // Registering again from the same installation leads back to the same guest. Once that account
    // has an identity, guestOf passes it over and a new guest is made.
    const account = guestOf(state, installationId) ?? createAccount(state, 'Гость');
    // A guest that was found has this installation among its devices, so its record is refreshed;
    // a new account gets its first device.
    takeDeviceSlot(state, account, installationId, deviceDetails(body));
    const { session, accessToken } = openSession(state, account, 'guest', installationId);
    return ok({
      accessToken,
      refreshToken: session.refreshToken,
      user: userRecord(account, session),
      me: meRecord(account, session, state.control.appConfig.feature_flags),
      trial_end: account.plan.trialEndsAt,
      guest_id: account.id,
    });
  });

  // The refresh token in the body identifies the session, in place of a caller.
  app.post('/auth/refresh/', async (request) =>
    ok(refreshSession(state, text(bodyOf(request), 'refreshToken'))),
  );

  app.get('/me/', async (request) => {
    const { account, session } = callerOf(state, request);
    return ok(meRecord(account, session, state.control.appConfig.feature_flags));
  });

  app.get('/user/me/', async (request) => {
    const { account, session } = callerOf(state, request);
    return ok(userRecord(account, session));
  });

  app.patch('/user/update_name/', async (request) => {
    const { account, session } = callerOf(state, request);
    account.name = requiredText(bodyOf(request), 'name');
    return ok(userRecord(account, session));
  });

  app.patch('/user/update_email/', async (request) => {
    const { account, session } = callerOf(state, request);
    const email = emailIn(bodyOf(request));
    // Checked before the address is written, so a refusal leaves the account as it was.
    refuseTakenEmail(state, email, account);
    account.email = email;
    return ok(userRecord(account, session));
  });

  app.post('/auth/checkout-email/', async (request) => {
    const { account } = callerOf(state, request);
    const email = emailIn(bodyOf(request));
    refuseTakenEmail(state, email, account);
    // Kept apart from the account's own address: isBound and accountByEmail do not look at it, so
    // a guest who enters one stays a guest.
    account.checkoutEmail = email;
    return ok({ email });
  });

  app.post('/auth/logout/', async (request) => {
    closeSession(state, callerOf(state, request).session);
    return ok({});
  });

  app.get('/account/deletion/', async (request) => ok(deletionRecord(deletableBy(callerOf(state, request)))));

  app.post('/account/deletion/', async (request) => {
    const account = deletableBy(callerOf(state, request));
    // Only the boolean counts; the text "true" or the number 1 is refused.
    if (bodyOf(request).confirm !== true)
      throw new Refusal(400, 'confirmation_required', 'Подтвердите удаление');
    // A repeated request keeps the first date and receipt, so asking again does not put the
    // deletion off.
    account.deletion ??= { status: 'scheduled', due_at: inFuture(DELETION_DAYS * DAY), receipt: hex(32) };
    return ok(deletionRecord(account));
  });
}

/**
 * Used both for the date of a new request and for the term that the client is told.
 */
const DELETION_DAYS = 30;

/** The caller's account. A member of somebody else's account is refused: only its owner may delete it. */
function deletableBy({ account, session }: Caller): Account {
  if (session.role === 'child')
    throw new Refusal(403, 'owner_required', 'Удалить аккаунт может только владелец');
  return account;
}

/**
 * The "request" key is missing, not null, while no deletion is scheduled.
 */
function deletionRecord(account: Account) {
  return {
    target_days: DELETION_DAYS,
    ...(account.deletion && { request: account.deletion }),
    apple_linked: account.social.some((subject) => subject.startsWith('apple:')),
  };
}

/** The guest that this installation registered before; an account with an identity asks for a sign-in instead. */
export function guestOf(state: BackendState, installationId: string): Account | undefined {
  if (!installationId) return undefined;
  return [...state.accounts.values()].find(
    (account) =>
      !isBound(account) && account.devices.some((device) => device.clientDeviceId === installationId),
  );
}

/**
 * Any one of the three identities is enough.
 */
export function isBound(account: Account): boolean {
  return account.email !== null || account.telegramId !== null || account.social.length > 0;
}

/**
 * Compares exactly, so the address has to be in lower case, as emailIn returns it.
 */
export function accountByEmail(state: BackendState, email: string): Account | undefined {
  return [...state.accounts.values()].find((account) => account.email === email);
}

export function refuseTakenEmail(
  state: BackendState,
  email: string,
  account: Account,
  codeField?: 'code',
): void {
  const holder = accountByEmail(state, email);
  // The holder may be the account itself: entering one's own address again is no conflict.
  if (holder && holder !== account) {
    throw new Refusal(409, 'email_conflict', 'Этот адрес уже используется другим аккаунтом', { codeField });
  }
}

export function emailIn(body: Record<string, unknown>): string {
  const email = requiredText(body, 'email').toLowerCase();
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email))
    throw new Refusal(400, 'invalid_email', 'Проверьте адрес почты');
  return email;
}

/**
 * Where two field names are read, the first that is not empty wins. Empty texts become undefined,
 * since takeDeviceSlot fills gaps with "??", which would keep an empty text as the device's name
 * or type.
 */
export function deviceDetails(body: Record<string, unknown>): DeviceDetails {
  return {
    name: text(body, 'device_name') || text(body, 'name') || undefined,
    type: text(body, 'device_type') || text(body, 'type') || undefined,
    platform: text(body, 'platform') || undefined,
    modelName: text(body, 'model_name') || undefined,
    formFactor: text(body, 'form_factor') || undefined,
  };
}
