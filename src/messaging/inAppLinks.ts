import { TELEGRAM_LINK_HOST } from '@/platform/links/types';
import { URL_SCHEME } from '@/core/constants';
import { isScreenHost } from '@/navigation/deepLinks';

/** Where a message's button may lead: out of the application, or to one of its screens. */
interface InAppLinkTarget {
  kind: 'external' | 'screen';
  url: string;
}

const TELEGRAM_HOSTS = [TELEGRAM_LINK_HOST, 'telegram.me'];
const TELEGRAM_NAME = /^[A-Za-z0-9_]+$/;
const TELEGRAM_INVITE = /^[A-Za-z0-9_-]+$/;
const UNSAFE = /[\s\\\u0000-\u001f\u007f]/;

/** Null refuses the link. With `telegram`, a bare word is a name there. */
export function resolveInAppLink(link: string, telegram = false): InAppLinkTarget | null {
  const text = withTelegramHost(link.trim(), telegram);
  if (!text || UNSAFE.test(text)) return null;
  const url = parsed(text);
  if (!url || !url.hostname || url.username || url.password) return null;

  if (/^https?:\/\//i.test(text)) return { kind: 'external', url: url.href };
  // The paths and ports of other schemes mean nothing here.
  if (url.port || (url.pathname !== '' && url.pathname !== '/')) return null;
  if (url.protocol === `${URL_SCHEME}:`) return screenTarget(url);
  if (url.protocol === 'tg:') return telegramTarget(url);
  return null;
}

function withTelegramHost(text: string, telegram: boolean): string {
  const name = text.replace(/^@/, '');
  if ((telegram || name !== text) && TELEGRAM_NAME.test(name)) return `https://${TELEGRAM_LINK_HOST}/${name}`;
  const hasHost = TELEGRAM_HOSTS.some((host) => text.toLowerCase().startsWith(`${host}/`));
  return hasHost ? `https://${text}` : text;
}

/** Screens only: no message may connect, disconnect, sign somebody in or pair a TV. */
function screenTarget({ hostname, search, hash }: URL): InAppLinkTarget | null {
  const named = hostname.toLowerCase();
  const host = named === 'servers' ? 'locations' : named;
  return isScreenHost(host) ? { kind: 'screen', url: `${URL_SCHEME}://${host}${search}${hash}` } : null;
}

function telegramTarget({ hostname, searchParams }: URL): InAppLinkTarget | null {
  const host = hostname.toLowerCase();
  const domain = searchParams.get('domain') ?? '';
  const invite = searchParams.get('invite') ?? '';
  if (host === 'resolve' && TELEGRAM_NAME.test(domain)) {
    const url = new URL(`https://${TELEGRAM_LINK_HOST}/${domain}`);
    searchParams.delete('domain');
    url.search = searchParams.toString();
    return { kind: 'external', url: url.href };
  }
  if (host === 'join' && TELEGRAM_INVITE.test(invite)) {
    return { kind: 'external', url: `https://${TELEGRAM_LINK_HOST}/+${invite}` };
  }
  return null;
}

function parsed(text: string): URL | null {
  try {
    return new URL(text);
  } catch {
    return null;
  }
}
