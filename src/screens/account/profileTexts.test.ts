/*
 * Checks the account texts against the English wording, using the real translations and the real
 * subscription normalizer. Each table lists inputs with the text expected for them, and several
 * rows fill competing fields at once to fix which one wins. A change in wording, in number format
 * or in the order of the branches therefore shows up here.
 */
import type { User } from '@/core/records';
import { normalizeSubscription } from '@/core/subscriptionRecord';
import { i18n } from '@/i18n/i18n';
import type { Translate } from '@/i18n/useTranslation';
import { describeAccess, displayName, paymentMethodText, renewalNote } from './profileTexts';

const t: Translate = (key, params) => i18n.t(key, params);
const GIB = 1_073_741_824;
const plan = (fields: object) => normalizeSubscription({ id: '7', ...fields });
const free = { status: 'free', trafficLimitBytes: 3 * GIB };
/**
 * The cases use half days so that the milliseconds between building the date and reading it can't
 * change the result: 9.5 days must show as 10 and 2.5 as 3.
 */
const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();

// The columns are kind, fields, title, body and chip. An expired date must give 0 days, not -1.
// Used-up free traffic counts as ended only without access: the same fields with isActive stay
// limited and keep the title Free.
test.each([
  [
    'paid',
    { isActive: true, status: 'paid', expiresAt: inDays(9.5) },
    'Access active',
    /^Active until /,
    '10 d.',
  ],
  ['paid', { isActive: true, status: 'paid' }, 'Access active', /^VPN is ready to use$/, '0 d.'],
  [
    'limited',
    { isActive: true, isTrial: true, expiresAt: inDays(2.5) },
    'Trial',
    /^3 trial days left$/,
    '3 d.',
  ],
  ['ended', { isTrial: true, expiresAt: inDays(-1) }, 'Trial period ended', /^Choose a plan/, '0 d.'],
  ['ended', { expiresAt: inDays(-1) }, 'No active access', /^Choose a plan/, '0 d.'],
  ['limited', { ...free, trafficRemainingBytes: 1.5 * GIB }, 'Free', /^1.5.GB of 3.GB left$/, '1.5 GB'],
  [
    'limited',
    { ...free, isActive: true, trafficRemainingBytes: 0, trafficExhausted: true },
    'Free',
    /^Free traffic used up$/,
    '0 B',
  ],
  [
    'ended',
    { ...free, trafficRemainingBytes: 0, trafficExhausted: true },
    'Free traffic used up',
    /^Free traffic used up$/,
    '0 B',
  ],
])('access is %s with %j', (kind, fields, title, body, chip) => {
  const summary = describeAccess(plan(fields), t);
  expect(summary).toMatchObject({ kind, title, body: expect.stringMatching(body) });
  // The formatter may put a no-break space between number and unit, which would not equal the
  // plain space in the table.
  expect(summary.chip.text.replace('\u00a0', ' ')).toBe(chip);
});

// A name taken from the device gives way to the guest label for a guest and shrinks to the brand
// otherwise. Then come the part of the email before the @, the Telegram id and the invitation to
// add a name.
test.each<[Partial<User>, boolean, string]>([
  [{ name: ' Ann Lee ' }, true, 'Ann Lee'],
  [{ name: 'Xiaomi 14' }, true, 'Guest access'],
  [{ name: 'Xiaomi 14' }, false, 'Xiaomi'],
  [{ name: '', email: 'ann@example.org' }, false, 'ann'],
  [{ telegramId: '700' }, false, '700'],
  [{}, false, 'Add your name'],
])('%j is called (guest: %s) %s', (user, isGuestView, name) => {
  expect(displayName({ id: '1', ...user }, isGuestView, t)).toBe(name);
});

/**
 * The amount is in hundredths: 29,950 must read as 299.50 in the note.
 */
const renewalSummary = {
  enabled: true,
  payment_method_available: true,
  currency: 'RUB',
  revision: 'ab'.repeat(32),
  amount_minor: 29_950,
  period_days: 30,
  next_charge_at: '2027-01-22T12:00:00Z',
};
const ann = { id: '1', is_self: false, display_name: 'Ann' };

// The rows fix the order of precedence: a child sees the owner's note even while renewal runs, and
// a discount replaces the details of the next charge. Undefined means that no note is shown.
test.each([
  ['child', { autoRenew: true, renewalSummary }, ann, 'Subscription owner: Ann'],
  ['child', {}, null, 'Managed by the subscription owner'],
  ['owner', { appleSubscriptionActive: true }, null, 'Manage subscription in the App Store'],
  ['owner', { autoRenew: false }, null, 'A saved payment method is required'],
  ['owner', { autoRenew: false, renewalSummary }, null, undefined],
  [
    'owner',
    { autoRenew: true, renewalSummary, retentionDiscountPercent: 20 },
    null,
    '20% off your next renewal',
  ],
  ['owner', { autoRenew: true, renewalSummary }, null, 'Next charge: 299.50 ₽, 01/22/2027, for 30 days'],
  ['owner', { autoRenew: true }, null, undefined],
] as const)('renewal for the %s of %j', (userRole, fields, subscriptionOwner, note) => {
  expect(renewalNote({ subscription: plan(fields), userRole, subscriptionOwner }, t)).toBe(note);
});

// The first row has card digits too, yet SBP wins. A summary that only reports a saved method
// gives the general text.
test.each([
  [{ paymentMethodType: 'sbp', cardLast4: '4242' }, 'SBP linked'],
  [{ cardLast4: '4242', cardNetwork: 'MIR' }, 'MIR •••• 4242'],
  [{ cardLast4: '4242' }, 'Card •••• 4242'],
  [{ renewalSummary }, 'Saved payment method'],
  [{}, 'Not linked'],
])('the payment method of %j', (fields, text) => {
  expect(paymentMethodText(plan(fields), t)).toBe(text);
});
