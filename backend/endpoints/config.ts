/*
 * Hands out the settings and incidents kept in the control state, with the banner and the
 * incidents in the language of the request's header.
 */
import type { FastifyInstance } from 'fastify';
import { inLanguage } from '../examples';
import { Backend, callerOf, Json, ok } from '../http';

/** What steers every installed application. */
export function configEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.get('/app-config/', async (request) => {
    const { banner, ...config } = state.control.appConfig;
    return ok({ ...config, banner: inLanguage(banner as Json, request.headers['accept-language']) });
  });

  app.get('/service-incidents/', async (request) => {
    // The result goes unused: the answer is the same for every caller that callerOf accepts.
    callerOf(state, request);
    const language = request.headers['accept-language'];
    return ok({ incidents: state.control.incidents.map((one) => inLanguage(one, language)) });
  });
}
