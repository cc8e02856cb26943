import { simulated } from '@/platform/testing';
import {
  formatConnectionTime,
  formatVpnSessionClock,
  resolveAuthoritativeSessionStartedAt,
} from './sessionClock';

it.each([
  [-5, '00:00:00', '00:00'],
  [59.9, '00:00:59', '00:59'],
  [3599, '00:59:59', '59:59'],
  [3600, '01:00:00', '1:00:00'],
  [360_000, '100:00:00', '100:00:00'],
])('writes %s seconds as a clock', (seconds, clock, short) => {
  expect(formatVpnSessionClock(seconds)).toBe(clock);
  expect(formatConnectionTime(seconds)).toBe(short);
});

describe('the start of the session', () => {
  const { vpn } = simulated;
  const recorded = new Date(1_700_000_000_900);
  const running = { isConnected: true, sessionStartedAt: 1_600_000_000 };

  it.each([
    ['the tunnel knows it', running, 1_600_000_000],
    ['the tunnel has none', { ...running, sessionStartedAt: 0 }, 1_700_000_000],
    ['the tunnel is down', { ...running, isConnected: false }, 1_700_000_000],
    ['the tunnel does not answer', new Error('gone'), 1_700_000_000],
  ])('when %s', async (_case, status, expected) => {
    jest
      .spyOn(vpn.module, 'getStatus')
      .mockImplementation(async () => (status instanceof Error ? Promise.reject(status) : status));
    expect(await resolveAuthoritativeSessionStartedAt(recorded)).toBe(expected);
    jest.restoreAllMocks();
  });

  it('is unknown without a tunnel and a record', async () => {
    expect(await resolveAuthoritativeSessionStartedAt(null)).toBeNull();
  });
});
