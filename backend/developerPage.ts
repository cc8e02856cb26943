import type { FastifyInstance } from 'fastify';
import { Backend, ok } from './http';

/** The switches, for a person and for tests. */
export function developerPage(app: FastifyInstance, { state }: Backend): void {
  app.get('/dev/state', async () => ok({ control: state.control }));
}
