import { apiService } from '@/api/apiService';
import { delay } from '@/tools/withTimeout';
import { simulated } from '@/platform/testing';
import { clearPresencePulse, refreshPresencePulse } from './presencePulse';

const { vpn } = simulated;
const pass = (ms = 0) => jest.advanceTimersByTimeAsync(ms);
const tokenOf = (token: string | null, intervalSeconds: number | null = 45) =>
  ({ success: true, data: { registered: true, token, intervalSeconds, ttlSeconds: 600 } }) as const;
let getPulseToken: jest.SpyInstance;

beforeEach(async () => {
  jest.useFakeTimers();
  getPulseToken = jest.spyOn(apiService, 'getPulseToken').mockResolvedValue(tokenOf('one'));
  jest.spyOn(apiService, 'getApiBaseUrl').mockReturnValue('https://api.example/api/mobile/v1');
  await clearPresencePulse();
});
afterEach(() => {
  jest.restoreAllMocks();
  jest.useRealTimers();
});

it('hands the token over once for all who ask meanwhile, and again only after a while', async () => {
  expect(await Promise.all([refreshPresencePulse(), refreshPresencePulse({ force: true })])).toEqual([
    true,
    true,
  ]);
  expect(getPulseToken).toHaveBeenCalledTimes(1);
  expect(vpn.received().presencePulse).toEqual({
    token: 'one',
    apiBaseUrl: 'https://api.example/api/mobile/v1',
    intervalSeconds: 45,
  });

  await pass(19_000);
  expect(await refreshPresencePulse()).toBe(true);
  expect(getPulseToken).toHaveBeenCalledTimes(1);
  await refreshPresencePulse({ force: true });
  expect(getPulseToken).toHaveBeenCalledTimes(2);
  await pass(21_000);
  await refreshPresencePulse();
  expect(getPulseToken).toHaveBeenCalledTimes(3);
});

it.each([0, -1, null])('uses a minute for an interval of %s', async (interval) => {
  getPulseToken.mockResolvedValue(tokenOf('one', interval));
  await refreshPresencePulse();
  expect(vpn.received().presencePulse).toMatchObject({ intervalSeconds: 60 });
});

it.each([
  ['there is no token', () => getPulseToken.mockResolvedValue(tokenOf(null))],
  ['the request fails', () => getPulseToken.mockResolvedValue({ success: false, error: 'offline' })],
  ['the native side refuses', () => vpn.controls.failNext('setPresencePulse')],
])('answers false when %s, and tries again at once', async (_case, prepare) => {
  prepare();
  expect(await refreshPresencePulse()).toBe(false);
  getPulseToken.mockResolvedValue(tokenOf('two'));
  expect(await refreshPresencePulse()).toBe(true);
});

describe('when the account leaves the device', () => {
  it('forgets a refresh that waits for its token', async () => {
    getPulseToken.mockImplementationOnce(() => delay(1000).then(() => tokenOf('old')));
    const old = refreshPresencePulse();
    await pass();
    await clearPresencePulse();
    getPulseToken.mockResolvedValue(tokenOf('new'));
    expect(await refreshPresencePulse()).toBe(true);

    await pass(1000);
    expect(await old).toBe(false);
    expect(vpn.received().presencePulse).toMatchObject({ token: 'new' });
  });

  it('does not count a hand-over that it overtook', async () => {
    vpn.controls.delayNext('setPresencePulse', 1000);
    const old = refreshPresencePulse();
    await pass();
    await clearPresencePulse();
    await pass(1000);
    expect(await old).toBe(false);
    await refreshPresencePulse();
    expect(getPulseToken).toHaveBeenCalledTimes(2);
  });
});
