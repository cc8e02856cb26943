/** The build's marks are read once, when the module loads. */
function build({ country, native }: { country?: unknown; native?: boolean } = {}) {
  jest.resetModules();
  const getBillingCountry = jest.fn(async () => {
    if (country instanceof Error) throw country;
    return country;
  });
  jest.doMock('@/platform/playDistribution', () => ({
    PlayDistributionNativeModule: country === undefined ? undefined : { getBillingCountry },
  }));
  jest.doMock('@/platform/vpnModule', () => ({ VPNNativeModule: { googlePlayDistribution: native } }));
  const policy: typeof import('./paymentPolicy') = jest.requireActual('./paymentPolicy');
  return { ...policy, getBillingCountry };
}

test.each([
  [{}, true],
  [{ native: true }, false],
  [{ country: 'RU' }, true],
  [{ country: 'ru' }, false],
  [{ country: 'KZ' }, false],
  [{ country: null }, false],
  [{ country: new Error('no store') }, false],
])('a build with %j may start the hosted checkout: %s', async (marks, expected) => {
  const { canStartYooKassaCheckout, isGooglePlayBuild, isAppStoreBuild } = build(marks);
  expect(await canStartYooKassaCheckout()).toBe(expected);
  expect([isGooglePlayBuild, isAppStoreBuild]).toEqual([Object.keys(marks).length > 0, false]);
});

test.each([
  ['https://CORVATH.example/en/CHECKOUT/year', true],
  ['https://corvath.example/account/subscription?x=1', true],
  ['https://corvath.example/pay/', true],
  ['https://corvath.example/payments', false],
  ['https://corvath.example/de/pay', false],
  ['https://www.corvath.example/en/checkout', false],
  ['https://yookassa.ru/', true],
  ['https://pages.yookassa.ru/x', true],
  ['https://notyookassa.ru/x', false],
  ['https://t.me/Corvath_Bot?start=pay', true],
  ['https://t.me/corvath_bot2', false],
])('%s leads to a checkout: %s', async (link, isCheckout) => {
  const { canOpenExternalInAppLink, getBillingCountry } = build({ country: 'KZ' });
  expect(await canOpenExternalInAppLink(link)).toBe(!isCheckout);
  expect(getBillingCountry).toHaveBeenCalledTimes(isCheckout ? 1 : 0);
});

test('a store that never answers ends the wait', async () => {
  jest.useFakeTimers();
  const policy = build({ country: 'RU' });
  policy.getBillingCountry.mockReturnValue(new Promise(() => undefined));
  const answer = policy.canStartYooKassaCheckout();
  await jest.advanceTimersByTimeAsync(10_000);
  expect(await answer).toBe(false);
  jest.useRealTimers();
});

test('a text that isn’t a link is an error', async () => {
  await expect(build().canOpenExternalInAppLink('pay now')).rejects.toThrow();
});
