/*
 * Checks that drop events reach each listener synchronously and that the network type follows the
 * simulated network. Tracking is shared state, so each test that starts it also stops it.
 */
import { simulated } from '@/platform/testing';
import { emitDiagnosticsEvent, subscribeDiagnosticsEvents, type DiagnosticsEvent } from './diagnosticsBus';
import { getNetworkType, startNetworkTypeTracking } from './networkType';

const drop: DiagnosticsEvent = {
  type: 'tunnel_drop',
  cause: 'system',
  locationId: 'berlin',
  country: 'Germany',
  engineId: 'xray',
  willReconnect: true,
};

it('tells every listener at once, also after one that fails', () => {
  jest.useFakeTimers();
  const heard: string[] = [];
  const removers = [
    subscribeDiagnosticsEvents(() => {
      heard.push('first');
      throw new Error('no storage');
    }),
    subscribeDiagnosticsEvents(({ cause }) => heard.push(cause)),
  ];
  emitDiagnosticsEvent(drop);
  expect(heard).toEqual(['first', 'system']);
  // An error put off to a timer instead of swallowed would surface here.
  expect(() => jest.runAllTimers()).not.toThrow();

  for (const remove of removers) remove();
  emitDiagnosticsEvent(drop);
  expect(heard).toHaveLength(2);
  jest.useRealTimers();
});

describe('the network type', () => {
  const report = (type: string, isConnected: boolean | null = true) =>
    simulated.world.network.set({
      type,
      isConnected,
      isInternetReachable: isConnected,
      cellularGeneration: null,
    });

  it('is unknown before tracking, and follows one subscription while it runs', () => {
    expect(getNetworkType()).toBe('unknown');
    const stop = startNetworkTypeTracking();
    expect(startNetworkTypeTracking()).toBe(stop);
    expect(getNetworkType()).toBe('wifi');

    stop();
    report('ethernet');
    // The last known type stays after tracking ends, so "ethernet" goes unheard.
    expect(getNetworkType()).toBe('wifi');
    const stopAgain = startNetworkTypeTracking();
    // A used stop function must not end the newer tracking; "cellular" still arrives.
    stop();
    report('cellular');
    expect(getNetworkType()).toBe('cellular');
    stopAgain();
  });

  // Only a definite false means "none"; null leaves the type to decide. An unlisted type such as
  // "vpn" becomes "other", an empty one "unknown".
  it.each([
    ['wifi', false, 'none'],
    ['wifi', null, 'wifi'],
    ['none', null, 'none'],
    ['vpn', true, 'other'],
    ['', true, 'unknown'],
  ])('reads "%s" with connected %s as %s', (type, isConnected, expected) => {
    const stop = startNetworkTypeTracking();
    report(type, isConnected);
    expect(getNetworkType()).toBe(expected);
    stop();
  });
});
