/** Bank applications that a payment page may open; all but the first are members of the Faster Payments system. */
export const ALLOWED_PAYMENT_APP_SCHEMES: readonly string[] = [
  'sberbankidlogin',
  'bank100000000111',
  'bank100000000004',
  'bank100000000005',
  'bank100000000007',
  'bank100000000008',
  'bank100000000020',
  'bank100000000024',
  'bank100000000028',
  'bank100000000034',
  'bank100000000042',
  'bank100000000051',
  'bank100000000060',
  'bank100000000081',
  'bank100000000009',
];
