import { TurboModuleRegistry } from 'react-native';
import { scrubTelemetryError } from '@/core/telemetryScrub';
import { crashReporter } from '.';

// The library's own code has to run here, so that calls get through to the native half below.
jest.unmock('@react-native-firebase/crashlytics');

const said: unknown[][] = [];
let collecting = false;

/** The library's native half on Android: it drops what it is given while collection is off. */
const crashlytics = {
  getConstants: () => ({ isCrashlyticsCollectionEnabled: false }),
  async setCrashlyticsCollectionEnabled(on: boolean) {
    collecting = on;
  },
  log: (line: string) => said.push([collecting, 'log', line]),
  setUserId: async (id: string) => void said.push([collecting, 'setUserId', id]),
  recordErrorPromise: async (report: object) => void said.push([collecting, 'record', report]),
  sendUnsentReports: () => said.push([collecting, 'send']),
  deleteUnsentReports: async () => void said.push([collecting, 'delete']),
};
/**
 * Given for the other native modules. The library looks for its default application here, and
 * couldn't hand out its service without one.
 */
const app = {
  getConstants: () => ({ NATIVE_FIREBASE_APPS: [{ appConfig: { name: '[DEFAULT]' }, options: {} }] }),
  addListener() {},
  removeListeners() {},
};

beforeEach(() => {
  said.length = 0;
  jest
    .spyOn(TurboModuleRegistry, 'get')
    .mockImplementation((name) => (name === 'NativeRNFBTurboCrashlytics' ? crashlytics : app) as never);
});
afterEach(() => jest.restoreAllMocks());

test('hands over each report while the library listens, and only then', async () => {
  await crashReporter.setUserId('7');
  crashReporter.log('one');
  // Until an error is recorded, the id and the line wait in the reporter's memory, and the library
  // hears of neither.
  expect(said).toEqual([]);
  const error = Object.assign(new RangeError('too far'), {
    stack: 'RangeError: too far\n    at connect (address at index.android.bundle:1:234)',
  });
  await crashReporter.recordError(error);
  // Gives nothing to wait for, but the deletion in the next line queues behind it, so the order of
  // the notes is certain.
  crashReporter.sendUnsentReports();
  await crashReporter.deleteUnsentReports();
  expect(said).toEqual([
    [true, 'setUserId', '7'],
    [true, 'log', 'one'],
    [
      true,
      'record',
      expect.objectContaining({
        message: 'too far',
        frames: [
          expect.objectContaining({ file: 'RangeError' }),
          expect.objectContaining({
            fn: 'connect',
            file: expect.stringContaining('index.android.bundle:1:234'),
          }),
        ],
      }),
    ],
    [true, 'send'],
    [false, 'delete'],
  ]);
  expect(collecting).toBe(false);
});

test('a text can be reported, and lines of an earlier consent don’t go along', async () => {
  crashReporter.log('before');
  await crashReporter.deleteUnsentReports();
  await crashReporter.recordError(scrubTelemetryError('no error object'));
  // There is no 'log' because the deletion emptied the waiting lines, while the user's id is set
  // again before each record.
  expect(said.map(([, name]) => name)).toEqual(['delete', 'setUserId', 'record']);
});
