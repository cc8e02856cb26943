/*
 * Brings a further device into an existing account as a child session, by one of two routes. With
 * an invite, the owner fetches a code and the new device claims it. With TV pairing, the TV starts
 * a request and polls, while the owner's phone previews and approves it by its challenge. Both
 * routes take a device slot before they mark the invite or pairing as used, and both keep their
 * progress in state.
 */
import { randomInt } from 'node:crypto';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { Backend, bodyOf, callerOf, ok, Refusal, requiredText, text } from '../http';
import { sessionAnswer } from '../sessions';
import { takeDeviceSlot } from '../accounts';
import { planStatus } from '../plans';
import { Account, BackendState, hex, Pairing } from '../state';
import { URL_SCHEME } from '../../src/core/constants';
import { deviceDetails } from './account';
import { slotsFull } from './devices';

const INVITE_MS = 15 * 60_000;
const PAIRING_SECONDS = 180;

/** Two ways for a further device to join an account without its own sign-in: an invite code and TV pairing. */
export function joiningEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.post('/device-invites/', async (request) => {
    const { account, session } = callerOf(state, request);
    if (session.role !== 'owner') throw new Refusal(403, 'owner_required', 'Приглашает только владелец');
    // Only an expired plan blocks invites. Approving a TV is stricter and demands the status
    // 'paid'.
    if (planStatus(account.plan) === 'expired') {
      throw new Refusal(409, 'invite_owner_inactive', 'Подписка не активна');
    }
    // A repeated request gets the code that is still open, not a second one.
    const open = [...state.invites.values()].find(
      (invite) => invite.accountId === account.id && !invite.claimedBy && invite.expiresAt > Date.now(),
    );
    const code = open?.code ?? freshCode(state);
    state.invites.set(
      code,
      open ?? { code, accountId: account.id, expiresAt: Date.now() + INVITE_MS, claimedBy: null },
    );
    return ok({ code, expires_at: new Date(state.invites.get(code)!.expiresAt).toISOString() });
  });

  app.post('/device-invites/claim/', async (request) => {
    const body = bodyOf(request);
    const installationId = requiredText(body, 'device_id');
    const nonce = request.headers['x-claim-nonce'];
    // The nonce must be exactly 64 lowercase hex digits. It is stored with the claim and later
    // tells a repeat by the same device from a second claimant.
    if (typeof nonce !== 'string' || !/^[0-9a-f]{64}$/.test(nonce)) {
      throw new Refusal(400, 'invite_code_unavailable', 'Код недействителен');
    }
    const invite = state.invites.get(text(body, 'code'));
    const claimed = invite?.claimedBy;
    // The same installation with the same nonce may claim again, for instance after a lost answer,
    // and gets a session answer again. The expiry below still applies to such a repeat.
    const again = claimed?.installationId === installationId && claimed.nonce === nonce;
    if (!invite || invite.expiresAt <= Date.now() || (claimed && !again)) {
      throw new Refusal(404, 'invite_code_unavailable', 'Код недействителен или уже использован');
    }
    const account = state.accounts.get(invite.accountId)!;
    if (planStatus(account.plan) === 'expired') {
      throw new Refusal(409, 'invite_owner_inactive', 'Подписка владельца не активна');
    }
    // The slot comes before claimedBy is written, so a full account leaves the code open, and it
    // can be claimed once a place is free.
    if (!takeDeviceSlot(state, account, installationId, deviceDetails(body))) throw slotsFull(account);
    invite.claimedBy = { installationId, nonce };
    return ok(sessionAnswer(state, account, 'child', installationId));
  });

  app.post('/tv-pairing/start/', async (request) => {
    const body = bodyOf(request);
    // The two random values have different readers: the challenge travels through the QR link to
    // the phone, while the secret is returned only here and must come back with every poll. No
    // account is involved yet.
    const pairing: Pairing = {
      challenge: hex(32),
      secret: hex(64),
      installationId: requiredText(body, 'device_id'),
      deviceName: text(body, 'device_name') || 'Android TV',
      expiresAt: Date.now() + PAIRING_SECONDS * 1000,
      approvedBy: null,
      answer: null,
    };
    state.pairings.set(pairing.challenge, pairing);
    return ok({ challenge: pairing.challenge, secret: pairing.secret, expires_in: PAIRING_SECONDS });
  });

  app.post('/tv-pairing/poll/', async (request) => {
    const pairing = pairingOf(state, request);
    const body = bodyOf(request);
    // A wrong secret or device gets the same answer as an unknown or outdated challenge.
    if (pairing.secret !== body.secret || pairing.installationId !== body.device_id) throw expired();
    if (!pairing.approvedBy) return ok({ status: 'pending' });
    const account = state.accounts.get(pairing.approvedBy)!;
    // The session answer is made at the first poll after approval and kept, so further polls
    // return the same one. pairingOf still refuses after 180 seconds, so the TV has to collect its
    // answer within that time, even when approved.
    pairing.answer ??= sessionAnswer(state, account, 'child', pairing.installationId);
    return ok(pairing.answer);
  });

  app.post('/tv-pairing/preview/', async (request) => {
    approver(state, request);
    return ok({ device_name: pairingOf(state, request).deviceName });
  });

  app.post('/tv-pairing/approve/', async (request) => {
    const account = approver(state, request);
    const pairing = pairingOf(state, request);
    if (pairing.approvedBy) throw new Refusal(409, 'pairing_already_approved', 'Запрос уже подтверждён');
    const details = { name: pairing.deviceName, type: 'android', platform: 'android_tv' };
    // approvedBy is set only once the slot is taken. With all slots full the pairing stays
    // pending, and the owner can approve it again after making room.
    if (!takeDeviceSlot(state, account, pairing.installationId, details)) throw slotsFull(account);
    pairing.approvedBy = account.id;
    return ok({});
  });
}

/** The TVs that wait for their owner, each with the link that its QR code holds for the phone. */
export function openPairings(state: BackendState) {
  return [...state.pairings.values()]
    .filter(({ approvedBy, expiresAt }) => !approvedBy && expiresAt > Date.now())
    .map(({ challenge, deviceName }) => ({
      device: deviceName,
      code: challenge.slice(-4).toUpperCase(),
      link: `${URL_SCHEME}://tv-pair?challenge=${challenge}`,
    }));
}

/**
 * Shared by preview and approve, so a phone that may not approve is refused before it sees the
 * device name.
 */
function approver(state: BackendState, request: FastifyRequest): Account {
  const { account, session } = callerOf(state, request);
  if (session.role !== 'owner') throw new Refusal(403, 'pairing_owner_required', 'Войдите как владелец');
  if (planStatus(account.plan) !== 'paid') {
    throw new Refusal(409, 'subscription_inactive', 'Нужна оплаченная подписка');
  }
  return account;
}

function pairingOf(state: BackendState, request: FastifyRequest): Pairing {
  const pairing = state.pairings.get(text(bodyOf(request), 'challenge'));
  // Expiry is judged on reading: an outdated pairing stays in the map but is treated like an
  // unknown one.
  if (!pairing || pairing.expiresAt <= Date.now()) throw expired();
  return pairing;
}

const expired = () => new Refusal(410, 'pairing_expired', 'Код устарел');

function freshCode(state: BackendState): string {
  // The upper bound is exclusive, so codes run from 000000 to 999999; a drawn 42 becomes "000042".
  // A code still in the map is drawn again, even if its invite is claimed or expired.
  const code = String(randomInt(0, 1_000_000)).padStart(6, '0');
  return state.invites.has(code) ? freshCode(state) : code;
}
