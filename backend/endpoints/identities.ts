/*
 * Lets an account owner list the linked identities, unlink one, or swap one device for another,
 * with each change guarded by a confirmation. A client starts a challenge, trades the code for a
 * one-use proof, then sends proof, payload and idempotency key to a change endpoint. There perform
 * checks them and hands the payload to the change itself. The resulting receipt is kept in
 * state.operations, where later requests find it by key or by operation id.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { Backend, bodyOf, Caller, Json, ok, ownerOf, param, Refusal, text } from '../http';
import { takeDeviceSlot } from '../accounts';
import { Account, BackendState, Operation } from '../state';
import { removeDevice } from './devices';

/** Protected account operations: confirmed by an e-mail code, found again by their key. */
export function protectedEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.get('/account/identities/', async (request) => ok(inventory(ownerOf(state, request).account)));

  app.post('/account-actions/reauth/start/', async (request) => {
    const { account } = ownerOf(state, request);
    const { action } = bodyOf(request);
    if (!['unlink_identity', 'replace_access', 'cancel_replacement'].includes(String(action))) {
      throw refused(400, 'invalid_action');
    }
    // Confirmation runs over the account's e-mail, so an account without one is turned away before
    // a challenge exists.
    if (!account.email) throw refused(409, 'verified_email_required');
    const challengeId = randomUUID();
    // proof stays null until the verify step fills it, and perform refuses a null proof, so a
    // started challenge permits nothing by itself. The 600,000 ms give ten minutes from here;
    // verifying does not extend them.
    state.confirmations.set(challengeId, {
      accountId: account.id,
      expiresAt: Date.now() + 600_000,
      proof: null,
    });
    return ok({ challenge_id: challengeId, method: 'verified_email' });
  });

  app.post('/account-actions/reauth/verify/', async (request) => {
    const { account } = ownerOf(state, request);
    const body = bodyOf(request);
    const challengeId = text(body, 'challenge_id');
    const confirmation = state.confirmations.get(challengeId);
    // An unknown challenge and one that belongs to another account get the same answer.
    if (!confirmation || confirmation.accountId !== account.id) throw refused(400, 'reauth_required');
    if (confirmation.proof) throw refused(409, 'challenge_already_verified');
    if (text(body, 'code') !== state.control.emailCode) throw refused(400, 'invalid_code');
    // 32 random bytes become 43 base64url characters. The 409 above means a proof is handed out
    // once: a client that loses this answer has to start a new challenge.
    confirmation.proof = randomBytes(32).toString('base64url');
    return ok({ challenge_id: challengeId, action_proof: confirmation.proof });
  });

  app.post('/account/identities/unlink/', async (request) => {
    const caller = ownerOf(state, request);
    return ok(perform(state, request, caller, (payload) => unlink(caller.account, payload)).receipt);
  });

  app.post('/access-operations/replace/', async (request) => {
    const caller = ownerOf(state, request);
    const begin = (payload: Json) => replaceAccess(state, caller.account, payload);
    return ok(perform(state, request, caller, begin).receipt);
  });

  app.post('/access-operations/cancel/', async (request) => {
    const caller = ownerOf(state, request);
    const cancel = (payload: Json) => {
      const operation = operationOf(state, caller, text(payload, 'operation_id'));
      if (operation.receipt.status !== 'pending') throw refused(409, 'cancellation_unavailable');
      // This changes the receipt that the earlier operation holds, so looking that operation up
      // shows the cancellation from now on. The copy returned below becomes the receipt of the
      // cancel request's own operation, under the same operation_id.
      Object.assign(operation.receipt, { status: 'failed', stage: 'cancelled', reason: 'cancelled' });
      return { ...operation.receipt };
    };
    return ok(perform(state, request, caller, cancel).receipt);
  });

  app.get('/access-operations/:id/', async (request) => {
    const operation = operationOf(state, ownerOf(state, request), param(request, 'id'));
    return ok(operation.receipt);
  });

  for (const path of ['/account/identities/operations/lookup/', '/access-operations/lookup/']) {
    app.post(path, async (request) => {
      const { account } = ownerOf(state, request);
      // A lookup needs the key but no proof, so a client that missed the answer to a change can
      // still learn how it ended.
      const operation = state.operations.get(`${account.id} ${keyOf(request)}`);
      if (!operation) throw refused(404, 'operation_not_found');
      return ok(operation.receipt);
    });
  }
}

/**
 * The code also fills the message place, where other endpoints put a sentence for the user.
 */
const refused = (status: number, code: string) => new Refusal(status, code, code, { codeField: 'errorCode' });

/** The same key with the same wish gives the operation that exists, whatever proof comes with it. */
function perform(
  state: BackendState,
  request: FastifyRequest,
  { account }: Caller,
  begin: (payload: Json) => Json,
): Operation {
  const body = bodyOf(request);
  const key = keyOf(request);
  // Payloads are compared as text, so the same fields in another order count as another wish and
  // give a conflict. A missing payload is stored as "null".
  const payload = JSON.stringify(body.payload ?? null);
  const known = state.operations.get(`${account.id} ${key}`);
  if (known && known.payload !== payload) throw refused(409, 'idempotency_conflict');
  // This must come before the proof check: the first run deleted its confirmation, so a repeat
  // would otherwise end in reauth_required.
  if (known) return known;

  const challengeId = text(body, 'challenge_id');
  const confirmation = state.confirmations.get(challengeId);
  const proven = confirmation?.proof && confirmation.proof === text(body, 'action_proof');
  // The first test also covers a missing confirmation, so the later ones can read its fields. A
  // confirmation whose expiresAt equals the current time is already too old.
  if (!proven || confirmation.accountId !== account.id || confirmation.expiresAt <= Date.now()) {
    throw refused(403, 'reauth_required');
  }
  // The proof is spent before the change runs, so a change that is refused inside begin needs a
  // new challenge. No operation is stored in that case, and the key stays free.
  state.confirmations.delete(challengeId);
  const receipt = begin((body.payload ?? {}) as Json);
  const operation = { id: String(receipt.operation_id), accountId: account.id, key, payload, receipt };
  state.operations.set(`${account.id} ${key}`, operation);
  return operation;
}

function keyOf(request: FastifyRequest): string {
  const key = request.headers['idempotency-key'];
  if (typeof key !== 'string' || key.length < 16) throw refused(400, 'invalid_action');
  return key;
}

function operationOf(state: BackendState, { account }: Caller, id: string): Operation {
  // The map is keyed by account and idempotency key, so finding an operation by id means a search.
  // A cancel shares its id with the operation it cancelled; the map keeps insertion order, so the
  // earlier one is found.
  const found = [...state.operations.values()].find((one) => one.id === id && one.accountId === account.id);
  if (!found) throw refused(404, 'operation_not_found');
  return found;
}

function inventory(account: Account) {
  const identities = [
    account.email && { identity_id: 'email', provider: 'email', label: account.email },
    account.telegramId && {
      identity_id: 'telegram',
      provider: 'telegram',
      label: `Telegram ${account.telegramId}`,
    },
    ...account.social.map((_, index) => ({
      identity_id: `apple:${index + 1}`,
      provider: 'apple',
      label: 'Apple ID',
    })),
  ].filter((identity) => identity !== null && identity !== '');
  // The hash covers the list without can_unlink. Any identity added, removed or relabelled gives
  // another revision, which lets unlink notice that the client decided on an old list.
  const revision = createHash('sha256').update(JSON.stringify(identities)).digest('hex');
  return {
    identities: identities.map((identity) => ({ ...identity, can_unlink: identities.length > 1 })),
    revision,
  };
}

/**
 * Checks run from identity to revision to count, so a client with an old list that names a
 * vanished identity gets 404, not the revision conflict. The account is changed only after all
 * three pass.
 */
function unlink(account: Account, payload: Json): Json {
  const { identities, revision } = inventory(account);
  const id = text(payload, 'identity_id');
  if (!identities.some((identity) => identity.identity_id === id)) throw refused(404, 'identity_not_found');
  if (payload.expected_revision !== revision) throw refused(409, 'account_revision_conflict');
  if (identities.length < 2) throw refused(409, 'last_verified_identity');
  // Apple ids are positions counted from 1: "apple:2" splits to "2" and removes index 1. Later
  // entries then move down one, so an id is valid only together with the revision it was read
  // with.
  if (id === 'email') account.email = null;
  else if (id === 'telegram') account.telegramId = null;
  else account.social.splice(Number(id.split(':')[1]) - 1, 1);
  return {
    operation_id: randomUUID(),
    status: 'succeeded',
    unlinked_identity_id: id,
    revision: inventory(account).revision,
  };
}

function replaceAccess(state: BackendState, account: Account, payload: Json): Json {
  const old = account.devices.find((device) => device.id === payload.old_access_id);
  if (!old) throw refused(404, 'access_not_found');
  if (old.revision !== payload.expected_revision) throw refused(409, 'access_revision_conflict');
  const wanted = (payload.new_device ?? {}) as Json;
  // The old device leaves first, so that its place is free when the new one asks for a slot. The
  // not-found and revision checks stand above this line because they must refuse while the device
  // list is still untouched.
  removeDevice(state, account, old);
  const device = takeDeviceSlot(state, account, null, {
    name: text(wanted, 'display_name'),
    platform: text(wanted, 'platform'),
    type: text(wanted, 'platform'),
    modelName: text(wanted, 'model'),
    formFactor: text(wanted, 'form_factor'),
  });
  if (!device) throw refused(409, 'operation_busy');
  return {
    operation_id: randomUUID(),
    status: 'succeeded',
    stage: 'completed',
    reason: null,
    retry_after_seconds: null,
    result: { old_access_id: old.id, new_access_id: device.id },
  };
}
