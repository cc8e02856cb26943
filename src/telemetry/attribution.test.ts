/*
 * Checks how a link or the app store's referrer becomes one attribution, and that it is delivered
 * once. The parsing tests call a pure function; the others run remembering and flushing against a
 * simulated backend and key-value store, and look at the pending record directly. Each test starts
 * with an empty list of installs and a signed-in guest.
 */
import { backendForTests, signInAsGuest } from '@/api/testBackend';
import { simulated } from '@/platform/testing';
import { flushAttribution, parseAttribution, rememberAttribution } from './attribution';

const PENDING_KEY = '@corvath:install_attribution_pending';
const backend = backendForTests();
const installs = () => backend.state.reported.installs as unknown[];

beforeEach(async () => {
  installs().length = 0;
  await signInAsGuest();
});

// In the second case the later `utm_source` wins, `=x` has no name and falls out, and `start` is
// ignored because a utm field is there. `%zz` can't be decoded, so that value keeps its plus sign
// and is encoded as it stands.
test.each([
  ['zavoruzazu://home?utm_source=a%20b&utm_campaign=c+d#utm_term=x', 'utm_source=a%20b&utm_campaign=c%20d'],
  ['utm_source=play&utm_source=later&=x&start=word', 'utm_source=later'],
  ['zavoruzazu://home?utm_medium=%zz+1', 'utm_medium=%25zz%2B1'],
  ['zavoruzazu://home?start=promo', 'utm_source=telegram_bot&utm_campaign=promo'],
  ['zavoruzazu://home?tgstart=Auth_12ab', 'utm_source=telegram_bot&utm_campaign=bot_start'],
  ['zavoruzazu://home?start=gift%3Aabc', 'utm_source=telegram_bot&utm_campaign=bot_start'],
  ['zavoruzazu://home?start=12345', 'utm_source=telegram_bot&utm_campaign=bot_start'],
  ['zavoruzazu://home?start=authors', 'utm_source=telegram_bot&utm_campaign=authors'],
  ['zavoruzazu://home?token=secret', undefined],
  ['  ', undefined],
])('%s tells %s', (link, raw) => {
  expect(parseAttribution(link)?.raw).toBe(raw);
});

test('a cut in the middle of an emoji does no harm', () => {
  // The emoji takes two UTF-16 units, so a cut at 200 leaves half of it behind, and that half is
  // removed.
  const attribution = parseAttribution(`?utm_source=${'a'.repeat(199)}😀`)!;
  expect(attribution.source).toBe('a'.repeat(199));
  const long = parseAttribution(`?utm_term=${'я'.repeat(300)}`)!;
  // Each letter takes six characters once encoded: 200 of them after `utm_term=` make 1209, cut to
  // 500.
  expect([long.term.length, long.raw.length]).toEqual([200, 500]);
});

test('the first link waits until the backend accepts it, and nothing follows', async () => {
  await rememberAttribution('zavoruzazu://home?utm_source=first');
  await rememberAttribution('zavoruzazu://home?utm_source=second');
  backend.failNext({ path: '/attribution/install/', status: 400 });
  expect(await flushAttribution()).toBe(false);

  // Started together, they still run in turn: the first delivers, so the other two find the sent
  // mark.
  const answers = [flushAttribution(), rememberAttribution('?utm_source=third'), flushAttribution()];
  expect(await Promise.all(answers)).toEqual([true, undefined, false]);
  expect(installs()).toEqual([
    {
      source: 'first',
      medium: '',
      campaign: '',
      content: '',
      term: '',
      raw: 'utm_source=first',
      platform: 'android',
    },
  ]);
  expect(simulated.keyValue.entries.has(PENDING_KEY)).toBe(false);
});

test('without a link the app store is asked, each time until something was sent', async () => {
  simulated.telemetry.referrer.failNext('read');
  expect(await flushAttribution()).toBe(false);
  simulated.telemetry.setInstallReferrer('utm_source=google-play&utm_medium=organic');
  expect(await flushAttribution()).toBe(true);
  expect(installs()).toMatchObject([{ source: 'google-play', medium: 'organic' }]);
});

test.each(['{broken', '7', '{}'])('a record that can’t be read (%s) makes way for the next', async (text) => {
  simulated.keyValue.entries.set(PENDING_KEY, text);
  expect(await flushAttribution()).toBe(false);
  expect(simulated.keyValue.entries.has(PENDING_KEY)).toBe(false);
  await rememberAttribution('?utm_source=next');
  expect(await flushAttribution()).toBe(true);
});
