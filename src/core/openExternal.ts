import { links } from '@/platform/links';

/** They would run or show what the address itself carries, in a browser with this application's rights. */
const REFUSED = new Set(['javascript', 'data', 'file', 'blob']);

/** Opens an address outside the application. Fails when nothing opens it, and for addresses that act by themselves. */
export async function openExternal(address: string): Promise<void> {
  if (REFUSED.has(schemeOf(address))) throw new Error('This kind of address is never opened');
  await links.openURL(address);
}

/** As a browser reads it: control characters and blanks around and line breaks within don't count. */
function schemeOf(address: string): string {
  const bare = address.replace(/^[\u0000-\u0020]+|[\t\n\r]/g, '');
  return (/^[a-z][a-z0-9+.-]*(?=:)/i.exec(bare)?.[0] ?? '').toLowerCase();
}
