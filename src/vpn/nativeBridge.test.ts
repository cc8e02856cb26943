/*
 * Checks that `readTunnelStatus` ends with null for a module that has never answered, both for a
 * wait begun in front and for one begun in the background.
 */
import { simulated } from '@/platform/testing';
import { installPhoneTimers } from '@/platform/testTimers';
import { readTunnelStatus } from './nativeBridge';

const { vpn, world } = simulated;

test('nobody waits without end for a native side that never tells its state', async () => {
  installPhoneTimers(0);
  const answers: unknown[] = [];
  const ask = () => {
    vpn.controls.delayNext('getStatus', 1e9);
    void readTunnelStatus().then((status) => answers.push(status));
  };
  ask();
  // Still within the 5000 ms limit; going to the background then ends this wait without the last
  // second.
  await jest.advanceTimersByTimeAsync(4000);
  expect(answers).toEqual([]);
  world.appState.set('background');
  await jest.advanceTimersByTimeAsync(0);
  ask();
  await jest.advanceTimersByTimeAsync(0);
  expect(answers).toEqual([null, null]);
  jest.useRealTimers();
});
