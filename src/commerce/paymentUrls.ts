import { YOOKASSA_DOMAIN } from '@/core/config';
import { URL_SCHEME } from '@/core/constants';
import { ALLOWED_PAYMENT_APP_SCHEMES } from './bankSchemes';

/** The provider's payment pages, and those of its e-money service. */
const TRUSTED_DOMAINS = [YOOKASSA_DOMAIN, 'yoomoney.ru'];

/** Lets the web view ask about every address: the functions here decide. */
export const PAYMENT_INTERCEPT_ORIGIN_WHITELIST = ['*:*'];

export function getUrlScheme(url: string): string | null {
  return /^([a-z][a-z0-9+.-]*):/i.exec(url.trim())?.[1]!.toLowerCase() ?? null;
}

export function isHttpsUrl(url: string): boolean {
  return getUrlScheme(url) === 'https';
}

export function isTrustedPaymentWebUrl(url: string): boolean {
  const host = isHttpsUrl(url) && hostOf(url)?.replace(/\.$/, '');
  return Boolean(host) && TRUSTED_DOMAINS.some((domain) => `.${host}`.endsWith(`.${domain}`));
}

/** The link by which the provider's page sends the user back. */
export function isPaymentReturnUrl(url: string): boolean {
  return getUrlScheme(url) === URL_SCHEME && hostOf(url) === 'payment-return';
}

export function isAllowedPaymentAppUrl(url: string): boolean {
  return ALLOWED_PAYMENT_APP_SCHEMES.includes(getUrlScheme(url) ?? '');
}

/**
 * The device's own URL class knows no host names, or only those of the web. An address that isn't written plainly,
 * which a web view might read differently, has none here.
 */
function hostOf(url: string): string | undefined {
  return HOST.exec(url.trim())?.[1]!.toLowerCase();
}

const HOST = /^[^:/]+:\/\/(?:[^/?#\\@\s]*@)?([a-z0-9.-]+)(?::\d{1,5})?(?=[/?#]|$)/i;
