/*
 * Tables of addresses and verdicts for the functions that decide what a payment page may load,
 * which applications it may open and which link ends it. The verdicts hang on scheme and host, so
 * a familiar domain elsewhere in an address changes nothing.
 */
import {
  getUrlScheme,
  isAllowedPaymentAppUrl,
  isHttpsUrl,
  isPaymentReturnUrl,
  isTrustedPaymentWebUrl,
} from './paymentUrls';

test.each([
  ['https://yookassa.ru/pay?id=1', true],
  ['https://Pay.YooKassa.ru.:443/x', true],
  ['https://yoomoney.ru', true],
  ['http://yookassa.ru/', false],
  ['https://notyookassa.ru/', false],
  ['https://yookassa.ru.example/', false],
  ['https://yookassa.ru@evil.example/', false],
  ['https://yookassa.ru:1@evil.example/', false],
  ['https://evil.example\\@yookassa.ru/', false],
  ['https://evil.example#@yookassa.ru/', false],
  ['https://evil.example/https://yookassa.ru/', false],
  ['https://', false],
  ['', false],
])('%s is trusted with a payment: %s', (url, trusted) => {
  expect(isTrustedPaymentWebUrl(url)).toBe(trusted);
});

test.each([
  ['zavoruzazu://payment-return?payment_id=1', true],
  ['ZavoruzAZU://Payment-Return/some/path', true],
  ['zavoruzazu://payment-returned', false],
  ['zavoruzazu://home?payment-return', false],
  ['zavoruzazu:payment-return', false],
  ['https://payment-return/', false],
])('%s leads back from a payment: %s', (url, expected) => {
  expect(isPaymentReturnUrl(url)).toBe(expected);
});

test('schemes decide which applications a page may open', () => {
  expect(isAllowedPaymentAppUrl('  BANK100000000111://pay/1')).toBe(true);
  expect(isAllowedPaymentAppUrl('bank100000000112://pay/1')).toBe(false);
  expect(isAllowedPaymentAppUrl('pay/1')).toBe(false);
  // Just the scheme counts here, so neither the blank, the capitals nor the missing host matter.
  expect(isHttpsUrl(' HTTPS:x')).toBe(true);
  expect(getUrlScheme('1https:')).toBeNull();
});
