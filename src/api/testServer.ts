import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';

export interface SeenRequest {
  method: string;
  url: string;
  headers: IncomingHttpHeaders;
  body: any;
}

/** A status with a JSON body, a bare text as body, or no answer at all. */
export type Answer = { status?: number; body?: unknown } | 'silence' | 'hang up';

/** An HTTP server on a free port that answers as the test says, and remembers what it was asked. */
export async function startTestServer(
  answer: (request: SeenRequest, count: number) => Answer | Promise<Answer>,
) {
  const seen: SeenRequest[] = [];
  const server = createServer(async (incoming, outgoing) => {
    let text = '';
    for await (const chunk of incoming) text += chunk;
    const { method = '', url = '', headers } = incoming;
    const request = { method, url: url.replace('/api/mobile/v1', ''), headers, body: text && parsed(text) };
    seen.push(request);
    const reply = await answer(request, seen.length);
    if (reply === 'silence') return;
    if (reply === 'hang up') {
      incoming.socket.destroy();
      return;
    }
    const { status = 200, body = { success: true, data: {} } } = reply;
    outgoing.writeHead(status, {
      'Content-Type': typeof body === 'string' ? 'text/html' : 'application/json',
    });
    outgoing.end(typeof body === 'string' ? body : JSON.stringify(body));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    seen,
    urls: () => seen.map(({ method, url }) => `${method} ${url}`),
    stop: () => {
      server.closeAllConnections();
      return new Promise<void>((resolve) => server.close(() => resolve()));
    },
  };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
