import { links } from '@/platform/links';

/** Schemes whose addresses run or show what they carry; a browser would do so with this application's rights. */
const REFUSED = new Set(['javascript', 'data', 'file', 'blob']);

/** Opens an address outside the application. Fails for a refused scheme, and when nothing opens it. */
export async function openExternal(address: string): Promise<void> {
  if (REFUSED.has(schemeOf(address))) throw new Error('This kind of address is never opened');
  await links.openURL(address);
}

/** As a browser reads it: without blanks and control characters in front, and without tabs and line breaks. */
function schemeOf(address: string): string {
  const bare = address.replace(/^[\u0000-\u0020]+|[\t\n\r]/g, '');
  return (/^[a-z][a-z0-9+.-]*(?=:)/i.exec(bare)?.[0] ?? '').toLowerCase();
}
