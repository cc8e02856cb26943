import { setTimeout as wait } from 'node:timers/promises';
import type { FastifyInstance } from 'fastify';
import { renewFreeTraffic } from './accounts';
import { Backend, Refusal } from './http';
import { settlePayments } from './payments';
import { takeFault } from './remoteControl';

const KEPT_REQUESTS = 1000;

/**
 * The application in a browser may come from any address, and all of them may use the service. What else stands here
 * is the developer's own: no page of the web that is open in the same browser may read or press the switches.
 */
export function allowOrigins(app: FastifyInstance): void {
  app.addHook('onRequest', async (request, reply) => {
    const { origin } = request.headers;
    if (!request.url.startsWith('/api/') && origin && !isOfThisMachine(origin)) {
      throw new Refusal(403, 'foreign_origin', `No access from ${origin}`);
    }
    reply.header('access-control-allow-origin', '*');
    reply.header('access-control-expose-headers', '*');
    if (request.method !== 'OPTIONS') return;
    reply.header('access-control-allow-methods', 'GET, POST, PATCH, PUT, DELETE');
    reply.header('access-control-allow-headers', request.headers['access-control-request-headers'] ?? '*');
    reply.header('access-control-max-age', '600');
    return reply.status(204).send();
  });
}

function isOfThisMachine(origin: string): boolean {
  return /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/.test(origin);
}

/** Behaves as the switches say: a slow, silent or failing origin, and faults meant for single requests. */
export function answerAsOrdered(api: FastifyInstance, { state, origin }: Backend): void {
  api.addHook('preHandler', async (request, reply) => {
    const { control, requests } = state;
    settlePayments(state);
    renewFreeTraffic(state);
    const [path = ''] = request.url.replace(/^\/api\/mobile\/v1/, '').split('?');
    const record = {
      origin,
      method: request.method,
      path,
      query: request.query as Record<string, unknown>,
      headers: request.headers,
      body: request.body,
      status: null as number | null,
    };
    requests.push(record);
    if (requests.length > KEPT_REQUESTS) requests.shift();
    reply.raw.on('finish', () => {
      record.status = reply.statusCode;
    });

    const mode = control.origins[origin];
    if (mode === 'silent') {
      reply.hijack();
      return;
    }
    if (mode === 'failing') throw new Refusal(503, 'unavailable', 'Сервис временно недоступен');
    if (mode === 'slow') await wait(control.slowMs);

    const fault = takeFault(control, { method: request.method, path, origin });
    request.fault = fault;
    if (!fault) return;
    if (fault.startAfterMs) await wait(fault.startAfterMs);
    if (fault.body !== undefined) return reply.status(fault.status ?? 200).send(fault.body);
    if (fault.status) {
      const { code = 'refused', error = 'Запрос отклонён', codeField, data } = fault;
      throw new Refusal(fault.status, code, error, {
        data,
        codeField: codeField === 'error_code' ? undefined : codeField,
      });
    }
  });

  api.addHook('onSend', async (request, _reply, payload) => {
    const { fault } = request;
    if (fault?.delayMs) await wait(fault.delayMs);
    await fault?.answerAfter;
    if (fault?.loseAnswer) request.raw.socket.destroy();
    return payload;
  });
}
