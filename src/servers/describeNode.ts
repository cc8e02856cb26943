import { parseHostPortFromVlessUri } from './subscriptionLink';

/** What may be said about a server in use without giving its URI away; unknown parts are empty. */
interface NodeDescription {
  /** Host and port. */
  nodeId: string;
  transport: string;
  security: string;
}

export function describeNode(uri: string | null | undefined): NodeDescription {
  const server = uri ? parseHostPortFromVlessUri(uri) : null;
  const query = (uri ?? '').split('#', 1)[0]!.split('?').slice(1).join('?');
  return {
    nodeId: server ? `${server.host}:${server.port}` : '',
    transport: queryValue(query, 'type'),
    security: queryValue(query, 'security'),
  };
}

function queryValue(query: string, name: string): string {
  const pair = query.split('&').map((text) => text.split('='));
  const value = pair.find(([key]) => key === name)?.[1] ?? '';
  try {
    return decodeURIComponent(value);
  } catch {
    return value;
  }
}
