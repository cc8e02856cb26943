/*
 * Replaces the server's body parsing so that JSON, multipart and urlencoded requests are all
 * accepted, then turns a multipart body into plain records. The parser leaves multipart bytes as a
 * Buffer, and formOf takes that Buffer as the sign of a multipart request, so the two must change
 * together.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';

interface UploadedFile {
  name: string;
  type: string;
  content: Buffer;
}

/** Lets requests carry forms, and JSON requests no body at all. */
export function acceptForms(app: FastifyInstance): void {
  app.removeContentTypeParser('application/json');
  app.addContentTypeParser('application/json', { parseAs: 'string' }, (_request, body, done) => {
    try {
      // An empty string counts as no body and gives undefined; JSON.parse would throw on it.
      done(null, body ? JSON.parse(body as string) : undefined);
    } catch {
      done(Object.assign(new Error('The body is no JSON'), { statusCode: 400 }));
    }
  });
  app.addContentTypeParser(/^multipart\/form-data/, { parseAs: 'buffer' }, (_request, body, done) =>
    done(null, body),
  );
  // Repeated names collapse in Object.fromEntries: a=1&a=2 arrives with only the 2.
  app.addContentTypeParser(
    'application/x-www-form-urlencoded',
    { parseAs: 'string' },
    (_request, body, done) => done(null, Object.fromEntries(new URLSearchParams(body as string))),
  );
}

/** The parts of a multipart request; null for any other. */
export async function formOf(request: FastifyRequest): Promise<{
  fields: Record<string, string>;
  /** Text of each uploaded file, by field. */
  texts: Record<string, string>;
  files: Record<string, UploadedFile>;
} | null> {
  if (!Buffer.isBuffer(request.body)) return null;
  const headers = { 'content-type': request.headers['content-type'] ?? '' };
  // The content type carries the boundary that formData needs to split the bytes.
  const form = await new Response(new Uint8Array(request.body), { headers }).formData();
  const fields: Record<string, string> = {};
  const texts: Record<string, string> = {};
  const files: Record<string, UploadedFile> = {};
  const entries = form as unknown as Iterable<[string, string | File]>;
  for (const [key, value] of entries) {
    if (typeof value === 'string') {
      fields[key] = value;
      continue;
    }
    const content = Buffer.from(await value.arrayBuffer());
    // A repeated field keeps its last upload, here and in texts.
    files[key] = { name: value.name, type: value.type, content };
    texts[key] = content.toString('utf8');
  }
  return { fields, texts, files };
}
