/** A device that applies a forced direction at its next start, as phones do. */
const mockDevice = { inForce: false, forced: undefined as boolean | undefined, failing: false };

jest.mock('@/platform/layoutDirection', () => ({
  layoutDirection: {
    isRTL: () => mockDevice.inForce,
    allowRTL: () => {
      if (mockDevice.failing) throw new Error('no native module');
    },
    forceRTL: (on: boolean) => {
      mockDevice.forced = on;
    },
  },
}));

/**
 * Plays a start of the application: a forced direction comes into force, and the module is loaded
 * anew, so that it forgets what was pending.
 */
function start(): (code: string) => boolean {
  mockDevice.inForce = mockDevice.forced ?? mockDevice.inForce;
  mockDevice.forced = undefined;
  jest.resetModules();
  return require('./layoutDirection').applyLayoutDirection;
}

beforeEach(() => Object.assign(mockDevice, { inForce: false, forced: undefined, failing: false }));

test('a right-to-left language takes a restart', () => {
  let apply = start();
  // The direction in force is still left to right after the first call, so the second needs a
  // restart too.
  expect([apply('ar'), apply('fa')]).toEqual([true, true]);
  apply = start();
  expect([apply('ar'), mockDevice.forced]).toEqual([false, undefined]);
  expect(apply('en')).toBe(true);
  // The comma runs the start first and then reads the direction it left.
  expect((start(), mockDevice.inForce)).toBe(false);
});

test('going back before the restart leaves the direction as it was', () => {
  const apply = start();
  apply('ar');
  // English matches the direction in force, but the forced one must be taken back for the next
  // start.
  expect(apply('en')).toBe(false);
  start();
  expect(mockDevice.inForce).toBe(false);
});

test('a device that refuses needs no restart', () => {
  mockDevice.failing = true;
  // The error is caught, and nothing is reported as changed.
  expect(start()('ar')).toBe(false);
});
