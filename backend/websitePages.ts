import type { FastifyInstance } from 'fastify';
import { htmlPage } from './html';

const TITLES = {
  '/privacy': 'Privacy policy',
  '/tos': 'Terms of use',
  '/account/delete/status': 'Status of an account deletion',
};

/** The pages of the service's website that the application links to, by their titles. */
export function websitePages(app: FastifyInstance): void {
  for (const [path, title] of Object.entries(TITLES)) {
    const page = htmlPage(title, `<h1>${title}</h1><p>On a phone, the service's website opens here.</p>`);
    app.get(path, async (_request, reply) => reply.type('text/html; charset=utf-8').send(page));
  }
}
