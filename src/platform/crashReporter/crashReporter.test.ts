import { TurboModuleRegistry } from 'react-native';
import { crashReporter } from '.';

test('opens the library’s switch for exactly one report and sends the lines along', async () => {
  const said: unknown[][] = [];
  const service = new Proxy(
    {},
    {
      get:
        (_target, name) =>
        async (...args: unknown[]) => {
          said.push([name, ...args]);
        },
    },
  );
  jest.spyOn(TurboModuleRegistry, 'getEnforcing').mockReturnValue(service);
  const error = Object.assign(new RangeError('too far'), {
    stack: 'RangeError: too far\n    at connect (address at index.android.bundle:1:234)\n    at a.js:5:6',
  });
  await crashReporter.setUserId('7');
  crashReporter.log('one');
  await Promise.all([crashReporter.recordError(error), crashReporter.setCollectionEnabled(false)]);
  const frame = { src: '<unknown>', line: 0, col: 0 };
  expect(said).toEqual([
    ['setCrashlyticsCollectionEnabled', true],
    ['setUserId', '7'],
    ['logPromise', 'one'],
    [
      'recordErrorPromise',
      {
        message: 'too far',
        isUnhandledRejection: false,
        frames: [
          { ...frame, fn: '<unknown>', file: 'RangeError' },
          { ...frame, fn: 'connect', file: 'index.android.bundle:1:234' },
          { ...frame, fn: '<anonymous>', file: 'a.js:5:6' },
        ],
      },
    ],
    ['setCrashlyticsCollectionEnabled', false],
    ['setCrashlyticsCollectionEnabled', false],
  ]);
});
