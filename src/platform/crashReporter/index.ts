import { TurboModuleRegistry, type TurboModule } from 'react-native';
import { createSerialChain } from '@/core/serialChain';
import type { CrashReporter } from './types';

/**
 * The native half of @react-native-firebase/crashlytics. Its JavaScript half installs error handlers that
 * report what nobody has scrubbed, and sends nothing while automatic collection is off.
 */
interface Crashlytics extends TurboModule {
  setCrashlyticsCollectionEnabled(on: boolean): Promise<void>;
  deleteUnsentReports(): Promise<void>;
  sendUnsentReports(): void;
  logPromise(line: string): Promise<void>;
  setUserId(id: string): Promise<void>;
  recordErrorPromise(error: {
    message: string;
    isUnhandledRejection: boolean;
    frames: Frame[];
  }): Promise<void>;
}

interface Frame {
  src: string;
  line: number;
  col: number;
  fn: string;
  file: string;
}

const MAX_LINES = 200;
const inOrder = createSerialChain();
let lines: string[] = [];
let userId = '';

export const crashReporter: CrashReporter = {
  setCollectionEnabled: (on) => inOrder(() => crashlytics().setCrashlyticsCollectionEnabled(on)),
  log(line) {
    lines.push(line);
    if (lines.length > MAX_LINES) lines.shift();
  },
  /**
   * With its collection switch off, the module drops whatever it is given. The switch itself takes effect
   * on automatic collection only at the next start, so it is on for exactly as long as one report takes.
   */
  recordError: (error) =>
    inOrder(async () => {
      const service = crashlytics();
      await service.setCrashlyticsCollectionEnabled(true);
      try {
        await service.setUserId(userId);
        const due = lines;
        lines = [];
        for (const line of due) await service.logPromise(line);
        await service.recordErrorPromise({
          message: error.message,
          isUnhandledRejection: false,
          frames: [frame('<unknown>', error.name), ...stackFrames(error.stack)],
        });
      } finally {
        await service.setCrashlyticsCollectionEnabled(false);
      }
    }),
  sendUnsentReports: () => crashlytics().sendUnsentReports(),
  deleteUnsentReports: () =>
    inOrder(() => {
      lines = [];
      return crashlytics().deleteUnsentReports();
    }),
  async setUserId(id) {
    userId = id;
  },
};

/** Looked up at each use: a build without the service's settings lacks it, and that is no fault. */
function crashlytics(): Crashlytics {
  return TurboModuleRegistry.getEnforcing<Crashlytics>('NativeRNFBTurboCrashlytics');
}

/** Lines such as "at connect (address at index.android.bundle:1:2345)". */
function stackFrames(stack = ''): Frame[] {
  return [...stack.matchAll(/^\s*at (?:(.+?) \()?(?:address at )?([^()\n]+)\)?$/gm)].map(([, fn, file]) =>
    frame(fn ?? '<anonymous>', file!),
  );
}

function frame(fn: string, file: string): Frame {
  return { src: '<unknown>', line: 0, col: 0, fn, file };
}
