import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { extname, join, normalize, sep } from 'node:path';
import type { FastifyInstance } from 'fastify';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.ico': 'image/x-icon',
  '.ttf': 'font/ttf',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
};

/** Serves a folder; an address without a file is one of the application's own and gets its page. */
export function serveFiles(app: FastifyInstance, folder: string): void {
  app.get('/*', async (request, reply) => {
    const asked = decodeURIComponent(new URL(request.url, 'http://local').pathname);
    const file = normalize(join(folder, asked));
    const inside = file.startsWith(normalize(folder) + sep);
    const found = inside && (await isFile(file));
    if (!found && extname(asked)) return reply.status(404).type('text/plain').send('not found');
    const path = found ? file : join(folder, 'index.html');
    // Names of built scripts and assets carry a hash; the page itself must always be fresh.
    reply.header('cache-control', found && /[0-9a-f]{16}/.test(path) ? 'max-age=31536000' : 'no-cache');
    return reply.type(TYPES[extname(path)] ?? 'application/octet-stream').send(createReadStream(path));
  });
}

async function isFile(path: string): Promise<boolean> {
  try {
    return (await stat(path)).isFile();
  } catch {
    return false;
  }
}
