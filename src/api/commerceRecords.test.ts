/*
 * Pins down how the commerce normalisers treat loose backend input: numbers sent as text, blank
 * strings, unknown words and missing fields. Most tests are tables of input and expected result,
 * run through one normaliser in a loop. `toMatchObject` compares just the fields a case lists,
 * while `toEqual` is used where the whole result matters, including that no extra field appears.
 */
import {
  normalizeExtraDeviceOffer,
  normalizeFirstMonthOffer,
  normalizeGrowthExperiment,
  normalizeGrowthOffer,
  normalizePayment,
  normalizePlan,
} from './commerceRecords';

test('prices of an extra device are numbers or nothing', () => {
  // Blank text and booleans must not pass as prices, although plain JavaScript conversion would
  // make them 0 and 1.
  const prices: [unknown, number | null][] = [
    ['149', 149],
    [149, 149],
    ['  ', null],
    ['abc', null],
    [true, null],
    [undefined, null],
  ];
  for (const [price_now, priceNow] of prices) {
    expect(normalizeExtraDeviceOffer({ price_now }).priceNow).toBe(priceNow);
  }
  // A saved method without its revision is no usable checkout mode, so the field is left out
  // altogether.
  expect(normalizeExtraDeviceOffer({ checkout_mode: 'saved' })).not.toHaveProperty('checkoutMode');
  expect(normalizeExtraDeviceOffer({ checkout_mode: 'saved', saved_method_revision: 'r1' })).toMatchObject({
    checkoutMode: 'saved',
    savedMethodRevision: 'r1',
  });
});

test('growth offers', () => {
  // The id is padded and the amount is text on purpose: each case overrides parts of this base and
  // relies on the trimming and conversion of the rest.
  const offer = { id: ' annual ', amount_rub: '990' };
  // Null as the expected value means that the offer is refused. An unknown period such as `week`
  // falls back to `year`, and an add-on gets `addon` even when it names a month.
  const cases: [object, object | null][] = [
    [{ amount_rub: 0 }, null],
    [{ id: ' ' }, null],
    [{}, { id: 'annual', kind: 'subscription', periodId: 'year', amountRub: 990, devices: 1 }],
    [{ period_id: 'week' }, { periodId: 'year' }],
    [
      { period_id: '3m', devices: 0 },
      { periodId: '3m', devices: 1 },
    ],
    [{ kind: 'traffic_addon', period_id: 'month' }, { periodId: 'addon' }],
    [
      { old_amount_rub: 1200, per_month_rub: 82.5 },
      { oldAmountRub: 1200, perMonthRub: 82.5 },
    ],
    [
      { discount_percent: -5, metadata: [] },
      { discountPercent: 0, metadata: {} },
    ],
  ];
  for (const [fields, expected] of cases) {
    const result = normalizeGrowthOffer({ ...offer, ...fields });
    if (expected) expect(result).toMatchObject(expected);
    else expect(result).toBeNull();
  }
  // An old price equal to the current one, 990 against 990, is no reduction and must not be shown
  // as one.
  expect(normalizeGrowthOffer({ ...offer, old_amount_rub: 990 })).not.toHaveProperty('oldAmountRub');
  // A zero setting is dropped, an unknown variant becomes `control`, and the camel-case spelling
  // `limitMinutes` is read as well.
  expect(normalizeGrowthExperiment({ variant: 'b', every_n_opens: 0, limitMinutes: '5' })).toEqual({
    enabled: false,
    variant: 'control',
    bucket: 0,
    rolloutPercent: 0,
    limitMinutes: 5,
  });
});

test('plans need an id and a price', () => {
  // The second period has a blank id and disappears. The free year stays, because the 600 of the
  // first period is enough to make the plan purchasable.
  const periods = [{ id: '3m', amount: 600 }, { id: ' ' }, { id: 'year', amount_rub: 0, label: 'Весь год' }];
  expect(normalizePlan({ plan_id: '2', name: 'Семья', periods })).toEqual({
    rateId: 2,
    title: 'Семья',
    devices: 1,
    currency: 'RUB',
    featured: false,
    sortOrder: 0,
    periods: [
      {
        id: '3m',
        title: 'Месяц',
        label: 'Месяц',
        amountRub: 600,
        perMonthRub: 600,
        durationDays: 90,
        months: 3,
      },
      {
        id: 'year',
        title: 'Весь год',
        label: 'Весь год',
        amountRub: 0,
        perMonthRub: 0,
        durationDays: 365,
        months: 12,
      },
    ],
  });
  // Here the single period costs 0, so nothing in the plan has a price.
  expect(normalizePlan({ id: 2, periods: [{ id: 'year', amount: 0 }] })).toBeNull();
  // The periods are fine this time; the id of 0 alone rules the plan out.
  expect(normalizePlan({ id: 0, periods })).toBeNull();
});

test('a first-month offer without an end or a lower price is none', () => {
  const price = { rate_id: 1, amount_rub: 99, old_amount_rub: 199 };
  const offer = { offer_id: 'o', expires_at: '2030-01-01', discount_percent: 50, prices: [price] };
  // The price names no number of devices, which is read as 0 and does not disqualify it.
  expect(normalizeFirstMonthOffer(offer)).toMatchObject({
    offerId: 'o',
    prices: [{ amountRub: 99, devices: 0 }],
  });
  // Each entry breaks one condition of an otherwise valid offer. In the third, one price equals
  // its old price and the other has no amounts, so no lowered price remains.
  for (const broken of [
    { expires_at: 'soon' },
    { discount_percent: 0 },
    { prices: [{ ...price, old_amount_rub: 99 }, { rate_id: 1 }] },
    { offer_id: null },
  ]) {
    expect(normalizeFirstMonthOffer({ ...offer, ...broken })).toBeNull();
  }
});

test('payments in the history', () => {
  // The app store case leaves the currency null only when `method` itself says so; the same word
  // in `payment_method_type` still gives RUB. An object as `payment_method` is no text and yields
  // null.
  const cases: [object, object][] = [
    [
      { payment_id: 5, status: 'Cancelled' },
      { id: '5', status: 'canceled' },
    ],
    [{ amount: '' }, { id: 'payment-3', amount: null, status: 'failed' }],
    [{ amount: { value: '10.50', currency: 'USD' } }, { amount: 10.5, currency: 'USD' }],
    [
      { amount_rub: -1, currency: 'rub' },
      { amount: null, currency: 'RUB' },
    ],
    [{ method: 'app_store' }, { currency: null, method: 'app_store' }],
    [
      { payment_method_type: 'app_store', code: 'year' },
      { currency: 'RUB', period: 'year', tariffLabel: 'year' },
    ],
    [
      { code: 3, created_at: '', payment_method: { type: 'bank_card' } },
      { period: '3', tariffLabel: '3', createdAt: '', method: null },
    ],
  ];
  // The index 3 matters just for the case without any id, which must become `payment-3`.
  for (const [sent, expected] of cases) expect(normalizePayment(sent, 3)).toMatchObject(expected);
});
