/*
 * Tests the connect button's press handler against fake services that record their calls in one
 * list. The order of that list proves which gates were passed and where a press stopped. Each
 * press receives a snapshot of the connection state and resolves to a message key, or to null when
 * there is nothing to say. Fake time and promises held open by hand let the tests place a second
 * press at an exact moment.
 */
import type { Location } from '@/core/records';
import { createConnectToggle, type PressedOn, type ToggleServices } from './connectToggle';

const stockholm = { id: 'se-1', countryCode: 'SE' } as Location;
const idle: PressedOn = {
  isBusy: false,
  isConnected: false,
  isDisconnecting: false,
  isReconnectPending: false,
  hasVpnAccess: true,
  // The handler tells three answers apart: a location, null for automatic mode and undefined for
  // no choice at all.
  findTarget: async () => stockholm,
};

/** Every call to a neighbour in its order; each answers at once unless a test holds it back. */
function toggle(over: Partial<ToggleServices> = {}) {
  const steps: string[] = [];
  // Stands for the signed-in account; changeAccount raises it in the middle of a press.
  let epoch = 1;
  // Builds a fake that records its step when called, not when created, and then gives a fixed
  // answer.
  const note =
    <T>(step: string, answer: T) =>
    async () => {
      steps.push(step);
      return answer;
    };
  // Overrides are spread last and replace the recording fake, so an overridden service leaves no
  // step unless it records one itself.
  const services: ToggleServices = {
    hasTunnel: () => true,
    connect: async (location) => {
      steps.push(`connect ${location?.id ?? 'anywhere'}`);
      return null;
    },
    disconnect: note('disconnect', undefined),
    isOnline: async () => true,
    getSessionEpoch: () => epoch,
    requestDataConsent: note('consent', true),
    requestVpnPermission: note('permission', true),
    requestNotifications: note('notifications', 'granted' as const),
    feel: (kind) => steps.push(kind),
    // Only name and status are recorded; payloads are not checked in these tests.
    track: (name, _payload, { status }) => steps.push(`${name}: ${status}`),
    ...over,
  };
  return {
    ...createConnectToggle(services),
    steps,
    changeAccount: () => {
      epoch += 1;
    },
  };
}

/**
 * Gives a promise that stays open until the test calls release, as a dialog or a slow connect
 * would.
 */
function held<T>() {
  let release!: (value: T) => void;
  // The executor runs at once, so release is assigned before it is returned.
  const promise = new Promise<T>((resolve) => {
    release = resolve;
  });
  return { promise, release };
}

beforeEach(() => {
  // Fake timers also freeze the clock, so the gap between two presses is exactly the time a test
  // advances.
  jest.useFakeTimers({ now: 1_000_000 });
});
afterEach(() => jest.useRealTimers());

test('a connect passes the gates in their order', async () => {
  const { press, steps } = toggle();
  expect(await press(idle)).toBeNull();
  expect(steps).toEqual([
    'consent',
    'permission',
    'notifications',
    'push_permission_granted: success',
    'vpn_permission_prompted: success',
    'light',
    'connect se-1',
  ]);
});

// The columns are the changed press state, the changed services, the expected answer and the last
// steps. Stopping needs no access, as the second row shows. In the 'no access' row the target is
// undefined too, and the message about access has to win over the one about location.
test.each<[string, Partial<PressedOn>, Partial<ToggleServices>, string | null, string[]]>([
  ['automatic mode', { findTarget: async () => null }, {}, null, ['connect anywhere']],
  [
    'connected without access',
    { isConnected: true, hasVpnAccess: false },
    {},
    null,
    ['medium', 'disconnect'],
  ],
  ['disconnecting', { isDisconnecting: true, isBusy: true }, {}, null, []],
  ['a busy machine', { isBusy: true }, {}, null, ['medium', 'disconnect']],
  ['a pending reconnect', { isReconnectPending: true }, {}, null, ['medium', 'disconnect']],
  ['no network', {}, { isOnline: async () => false }, 'home.offlineSub', []],
  [
    'no access',
    { hasVpnAccess: false, findTarget: async () => undefined },
    {},
    'home.choosePlanToConnect',
    [],
  ],
  ['no location', { findTarget: async () => undefined }, {}, 'home.chooseLocation', []],
  ['a build without a tunnel', {}, { hasTunnel: () => false }, 'vpnErrors.connectionFailed', []],
  ['a declined consent', {}, { requestDataConsent: async () => false }, null, []],
  [
    'a refused permission',
    {},
    { requestVpnPermission: async () => false },
    'vpnErrors.permissionDenied',
    ['consent', 'vpn_permission_prompted: failed'],
  ],
  ['a refusing machine', {}, { connect: async () => 'deviceLimit.title' }, 'deviceLimit.title', ['light']],
])('a press on %s', async (_case, on, over, answer, lastSteps) => {
  const { press, steps } = toggle(over);
  expect(await press({ ...idle, ...on })).toBe(answer);
  // A filled list is compared with the tail alone, so earlier gates need not be repeated in each
  // row. An empty list demands that nothing at all was recorded.
  expect(lastSteps.length > 0 ? steps.slice(-lastSteps.length) : steps).toEqual(lastSteps);
});

test('a system that gives no answer is asked once more', async () => {
  // Each request takes one entry, so an empty list at the end shows that the null led to a second
  // question.
  const answers = [null, true];
  const { press, steps } = toggle({ requestVpnPermission: async () => answers.shift() });
  await press(idle);
  expect(answers).toEqual([]);
  expect(steps.at(-1)).toBe('connect se-1');
});

test('a press during a dialog of the first one is ignored', async () => {
  const permission = held<boolean>();
  const { press, steps } = toggle({ requestVpnPermission: () => permission.promise });
  const first = press(idle);
  // The first press still waits for the permission here, before any connect, so the handler itself
  // must remember that a press is under way.
  expect(await press(idle)).toBeNull();
  permission.release(true);
  await first;
  expect(steps.filter((step) => step.startsWith('connect'))).toEqual(['connect se-1']);
});

test('after a gate that broke, the next press gets through', async () => {
  // The first gate rejects and the second agrees. The second press would get nowhere if the
  // failure left the handler locked.
  const answers = [Promise.reject(new Error('no activity')), Promise.resolve(true)];
  const { press, steps } = toggle({ requestDataConsent: () => answers.shift()! });
  await expect(press(idle)).rejects.toThrow('no activity');
  await press(idle);
  expect(steps.at(-1)).toBe('connect se-1');
});

test('a double tap connects once; a later press calls the connect off without a word', async () => {
  const connecting = held<'deviceLimit.title'>();
  const { press, steps } = toggle({ connect: () => connecting.promise });
  const first = press(idle);
  // Besides moving the clock, this lets pending promises run, so the first press is past its gates
  // and waiting in connect.
  await jest.advanceTimersByTimeAsync(300);
  await press(idle);
  expect(steps).not.toContain('disconnect');

  await jest.advanceTimersByTimeAsync(300);
  // Now 600 ms after the first press, it counts as a new intention and stops the connect.
  await press({ ...idle, isBusy: true });
  expect(steps.slice(-2)).toEqual(['medium', 'disconnect']);
  connecting.release('deviceLimit.title');
  // The connect did end with an error key, but the user had already called it off, so the first
  // press must answer null.
  expect(await first).toBeNull();
});

test('a double tap switches off once, also a tunnel that stops at once; a later press connects again', async () => {
  const { press, steps } = toggle();
  await press({ ...idle, isConnected: true });
  await jest.advanceTimersByTimeAsync(300);
  // The state is already idle, as if the tunnel had stopped at once. Without a guard on time, this
  // second tap would connect again.
  await press(idle);
  expect(steps).toEqual(['medium', 'disconnect']);
  await jest.advanceTimersByTimeAsync(300);
  await press(idle);
  expect(steps.at(-1)).toBe('connect se-1');
});

test('a clock that was set back holds no press up', async () => {
  const { press, steps } = toggle({ connect: () => held<null>().promise });
  void press(idle);
  await jest.advanceTimersByTimeAsync(1000);
  // The clock goes from 1,001,000 back to 0, so the time since the first press is negative. A
  // plain check for too little elapsed time would block this press.
  jest.setSystemTime(0);
  await press({ ...idle, isBusy: true });
  expect(steps.at(-1)).toBe('disconnect');
});

test('the end of a connect that was called off leaves the next one alone', async () => {
  const calls = [held<'deviceLimit.title'>(), held<'deviceLimit.title'>()];
  let next = 0;
  const { press, steps } = toggle({ connect: () => calls[next++]!.promise });
  const first = press(idle);
  await jest.advanceTimersByTimeAsync(600);
  // The state passed in is idle, so the handler has to know by itself that its connect is still
  // running.
  await press(idle);
  await jest.advanceTimersByTimeAsync(600);
  const second = press(idle);
  // Lets the second press reach its connect before the first one ends, which is the overlap under
  // test.
  await jest.advanceTimersByTimeAsync(0);
  calls[0]!.release('deviceLimit.title');
  expect(await first).toBeNull();
  await jest.advanceTimersByTimeAsync(600);
  // Should stop the second connect. If the end of the first had cleared the shared state, this
  // press would start a third connect and just one disconnect would be counted.
  await press(idle);
  expect(steps.filter((step) => step === 'disconnect')).toHaveLength(2);
  calls[1]!.release('deviceLimit.title');
  expect(await second).toBeNull();
});

test.each(['requestDataConsent', 'requestVpnPermission', 'requestNotifications'] as const)(
  'a change of account during %s ends the press silently',
  async (gate) => {
    const run = toggle({
      [gate]: async () => {
        run.changeAccount();
        // Each gate answers in a way that lets a press go on, so the change of account is the sole
        // reason for it to end.
        return gate === 'requestNotifications' ? 'skipped' : true;
      },
    });
    expect(await run.press(idle)).toBeNull();
    // Neither a connect nor a vpn_ event may follow the change; steps recorded by the other gates
    // are allowed.
    expect(run.steps.filter((step) => /^(connect|vpn_)/.test(step))).toEqual([]);
  },
);
