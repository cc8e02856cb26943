/*
 * Plays state changes to the two analytics installers and checks which events they raise. A spy on
 * track catches the events, so nothing is queued or sent; trackNow is covered too, because it goes
 * through track. One test drives the VPN machine by hand, the other the simulated application
 * state. A fake clock makes the durations exact.
 */
import { simulated } from '@/platform/testing';
import { VPNError } from '@/vpn/types';
import { installAnalyticsLifecycle, installVpnAnalytics } from './analyticsInstallers';
import { analyticsService } from './analyticsService';
import { BERLIN, playMachine } from './testSnapshot';

/**
 * Pending promise callbacks run before setImmediate does, so first_connect, which is recorded
 * behind a promise, is there after this wait.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve));

// The clock has to start above zero, because an attempt time of 0 reads as no attempt.
// setImmediate stays real, or settled would never resolve.
beforeEach(() =>
  jest.useFakeTimers({ now: 1_000_000, doNotFake: ['setImmediate', 'nextTick', 'queueMicrotask'] }),
);
afterEach(() => {
  jest.restoreAllMocks();
  jest.useRealTimers();
});

function recorded() {
  // This is the spy's own list, so events recorded later still appear in it.
  return jest.spyOn(analyticsService, 'track').mockResolvedValue().mock.calls;
}

test('a connection is told from its attempt to its end', async () => {
  const events = recorded();
  const play = playMachine();
  const remove = installVpnAnalytics();
  const location = {
    location: BERLIN,
    vlessConfig: 'vless://id@berlin.example:443?type=ws&security=tls#DE',
    engineId: 'xray',
  };
  play('loading_config', location);
  play('connecting', location);
  jest.advanceTimersByTime(700);
  play('connected', { ...location, connectedAt: new Date() });
  await settled();
  jest.advanceTimersByTime(9000);
  play('connected', { ...location, stats: { bytesReceived: 10, bytesSent: 3 } });
  play('idle');
  play('connecting');
  play('error', { error: new VPNError('CONFIG_TIMEOUT', 'Too slow', true), attempts: 2 });
  play('loading_config');
  // Without an error in the snapshot the event falls back to the code VPN_ERROR.
  play('error');
  remove();
  play('connecting');

  const place = {
    location_id: 'de1',
    location_name: 'Berlin 1',
    location_country: 'Germany',
    location_ping: 31,
    node_id: 'berlin.example:443',
    transport: 'ws',
    transport_security: 'tls',
    network_type: 'wifi',
    engine_id: 'xray',
  };
  const nowhere = { network_type: 'wifi' };
  expect(events).toEqual([
    ['vpn_connect_attempt', { ...place, network_type: expect.any(String) }, { status: 'started' }],
    ['connect', place, { status: 'success', durationMs: 700 }],
    ['first_connect', place, { status: 'success', durationMs: 700 }],
    [
      'disconnect',
      { ...place, next_state: 'idle', bytes_received: 10, bytes_sent: 3 },
      { status: 'success', durationMs: 9000 },
    ],
    ['vpn_connect_attempt', nowhere, { status: 'started' }],
    [
      'vpn_connect_failed',
      { ...nowhere, error_message: 'Too slow', retryable: true, attempts: 2 },
      { status: 'failed', errorCode: 'CONFIG_TIMEOUT', severity: 'error', durationMs: 0 },
    ],
    ['vpn_connect_attempt', nowhere, { status: 'started' }],
    ['vpn_connect_failed', expect.anything(), expect.objectContaining({ errorCode: 'VPN_ERROR' })],
  ]);
});

test('the way to the background and back is recorded and sent at once', async () => {
  const events = recorded();
  const flush = jest.spyOn(analyticsService, 'flush').mockResolvedValue();
  jest.spyOn(analyticsService, 'init').mockResolvedValue();
  const remove = installAnalyticsLifecycle();
  const { appState } = simulated.world;
  // Leaving the active state is what counts: inactive records the way out, and background after it
  // adds no event. The 120,000 ms that follow are just enough for a new session.
  appState.set('inactive');
  appState.set('background');
  jest.advanceTimersByTime(120_000);
  appState.set('active');
  await settled();
  remove();
  appState.set('background');
  expect(events).toEqual([
    ['app_backgrounded', undefined],
    ['app_foregrounded', { session_rotated: true }],
  ]);
  expect(flush).toHaveBeenCalledTimes(2);
});
