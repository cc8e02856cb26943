/*
 * Gives out a subscription as a record, as server lines and as a link that opens without a
 * session. The routes for callers start from the account of the session, and those that hand out
 * server lines refuse once the plan has expired. linkOf keeps one token and uuid per account in
 * state.links; the link page searches there first and then among the devices' own tokens.
 */
import { randomUUID } from 'node:crypto';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { catalogueRecords, serverLine, subscriptionText } from '../catalogue';
import { Backend, callerOf, ok, param, queryOf, Refusal } from '../http';
import { subscriptionRecord } from '../records';
import { DAY, inFuture, planStatus } from '../plans';
import { Account, BackendState, hex } from '../state';

/** The subscription as a record, as a link and as server lines. Renewal and its payment method: renewal.ts. */
export function subscriptionEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.get('/subscription/me/', async (request) => ok(subscriptionRecord(callerOf(state, request).account)));

  app.get('/subscription/quick-link/', async (request) => {
    const { account } = callerOf(state, request);
    // A plan without an end date is given one thirty days from now.
    return ok({ user_id: account.id, expires_at: account.plan.endsAt ?? inFuture(30 * DAY) });
  });

  app.get('/subscription/vless/', async (request) => {
    const { account, session } = callerOf(state, request);
    refuseWithoutAccess(account);
    // The device of this session lends its uuid to the server lines. If it isn't registered, the
    // uuid of the account's link is used; the URL carries the account's token in both cases.
    const device = account.devices.find((one) => one.clientDeviceId === session.installationId);
    return ok({
      subscription_url: subscriptionLink(request, linkOf(state, account).token),
      subscription_base64: Buffer.from(
        subscriptionText(device?.uuid ?? linkOf(state, account).uuid),
      ).toString('base64'),
    });
  });

  app.get('/devices/:id/vless_config/', async (request) => {
    const { account } = callerOf(state, request);
    const id = param(request, 'id');
    // Accepts the device's own id as well as the one the client gave it, and looks among the
    // caller's devices, so a foreign id ends in 404.
    const device = account.devices.find((one) => one.id === id || one.clientDeviceId === id);
    if (!device) throw new Refusal(404, 'device_not_found', 'Устройство не найдено');
    refuseWithoutAccess(account);
    const config = serverLine(device.uuid, queryOf(request).locationId);
    if (!config) throw new Refusal(404, 'location_not_found', 'Локация не найдена');
    return ok({ config });
  });

  app.get('/locations/', async (request) => {
    callerOf(state, request);
    return ok(catalogueRecords());
  });
}

/** The link itself: plain text for any client that knows the address. */
export function subscriptionLinkPage(app: FastifyInstance, { state }: Backend): void {
  app.get('/sub/:token', async (request, reply) => {
    const token = param(request, 'token');
    // Links are keyed by account id, so a token has to be searched for. Both kinds of match have a
    // uuid, which is what the text is made from.
    const link =
      [...state.links.values()].find((one) => one.token === token) ??
      [...state.accounts.values()].flatMap(({ devices }) => devices).find((one) => one.linkToken === token);
    if (!link) return reply.status(404).type('text/plain').send('not found');
    return reply.type('text/plain; charset=utf-8').send(subscriptionText(link.uuid));
  });
}

/**
 * Uses the protocol and host of the request, so the link leads back to the address the client
 * reached. The path must match the route in subscriptionLinkPage.
 */
export function subscriptionLink(request: FastifyRequest, token: string): string {
  return `${request.protocol}://${request.host}/sub/${token}`;
}

function refuseWithoutAccess(account: Account): void {
  if (planStatus(account.plan) === 'expired') {
    throw new Refusal(403, 'subscription_inactive', 'Подписка закончилась');
  }
}

/**
 * Creates the link on first use and returns the same one afterwards, so an address already handed
 * out keeps working. The uuid is settled at creation, from the first device or at random, and
 * later devices don't change it.
 */
function linkOf({ links }: BackendState, account: Account) {
  const link = links.get(account.id) ?? { token: hex(32), uuid: account.devices[0]?.uuid ?? randomUUID() };
  links.set(account.id, link);
  return link;
}
