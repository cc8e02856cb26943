/*
 * Serves application packages and the manifests that describe them, under one folder for phones
 * and one for TV sets. Nothing is stored: manifest and download both build the bytes from the
 * version alone, so digest and size fit the file. The control state, read anew for each request,
 * sets the announced version and whether a download arrives whole, altered or in slow pieces.
 */
import { createHash } from 'node:crypto';
import { Readable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import type { FastifyInstance } from 'fastify';
import { APPLICATION_ID } from '../src/core/constants';
import { Backend, param } from './http';

/** The packages outside the store: a manifest for phones, one for TV sets, each beside its package. */
export function releasePages(app: FastifyInstance, { state }: Backend): void {
  for (const folder of ['/android/', '/android/tv/']) {
    app.get(`${folder}latest.json`, async () => {
      const { version, versionCode } = state.control.release;
      const content = packageOf(version);
      return {
        applicationId: APPLICATION_ID,
        file: `Corvath-VPN-Android-${version}.apk`,
        sha256: createHash('sha256').update(content).digest('hex'),
        versionCode,
        size: content.length,
        version,
      };
    });

    app.get(`${folder}:file`, async (request, reply) => {
      const version = /^Corvath-VPN-Android-(.+)\.apk$/.exec(param(request, 'file'))?.[1];
      if (!version) return reply.status(404).type('text/plain').send('not found');
      const content = packageOf(version);
      const { packages } = state.control;
      // The buffer is made anew for each request, so the flipped bit stays in this one answer. The
      // length still agrees with the manifest; the digest no longer does.
      if (packages === 'damaged') content[1000]! ^= 1;
      return reply
        .type('application/vnd.android.package-archive')
        .header('content-length', content.length)
        .send(packages === 'slow' ? Readable.from(inPieces(content)) : content);
    });
  }
}

async function* inPieces(content: Buffer): AsyncGenerator<Buffer> {
  // For 3,000,000 bytes a piece is 60,000, so 50 pieces with 300 ms before each take about 15 s.
  const length = Math.ceil(content.length / 50);
  for (let start = 0; start < content.length; start += length) {
    await wait(300);
    yield content.subarray(start, start + length);
  }
}

/** Stands for a package: the same bytes for the same version, big enough to watch the download. */
function packageOf(version: string): Buffer {
  return Buffer.alloc(3_000_000, `Corvath ${version} `);
}
