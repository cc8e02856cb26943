import type * as Library from '@react-native-firebase/crashlytics';
import { createSerialChain } from '@/tools/serialChain';
import { delay } from '@/tools/withTimeout';
import type { CrashReporter } from './types';

const MAX_LINES = 200;
const inOrder = createSerialChain();
/** Log lines wait here for the report that they go along with. */
let lines: string[] = [];
let userId = '';

export const crashReporter: CrashReporter = {
  setCollectionEnabled: (on) => inOrder(() => switchCollection(on)),
  log(line) {
    lines.push(line);
    if (lines.length > MAX_LINES) lines.shift();
  },
  recordError: (error) =>
    whileCollecting(async ({ log, recordError, setUserId }, service) => {
      await setUserId(service, userId);
      const due = lines;
      lines = [];
      for (const line of due) log(service, line);
      recordError(service, error, error.name);
      // The library reads the stack before it records, and doesn't tell when it has.
      await delay(0);
    }),
  sendUnsentReports() {
    whileCollecting(({ sendUnsentReports }, service) => sendUnsentReports(service)).catch(() => undefined);
  },
  deleteUnsentReports: () =>
    inOrder(async () => {
      lines = [];
      const { deleteUnsentReports, getCrashlytics } = library();
      await deleteUnsentReports(getCrashlytics());
    }),
  async setUserId(id) {
    userId = id;
  },
};

/**
 * With its collection switch off, the library drops whatever it is given. The switch takes effect on
 * automatic collection only at the next start, so it is on for exactly as long as one report takes.
 */
function whileCollecting(
  work: (api: typeof Library, service: Library.Crashlytics) => Promise<void> | void,
): Promise<void> {
  return inOrder(async () => {
    await switchCollection(true);
    try {
      await work(library(), library().getCrashlytics());
    } finally {
      await switchCollection(false);
    }
  });
}

async function switchCollection(on: boolean): Promise<void> {
  const { getCrashlytics, setCrashlyticsCollectionEnabled } = library();
  await setCrashlyticsCollectionEnabled(getCrashlytics(), on);
}

/** Loaded when it is needed: it asks for its native half at once. */
function library(): typeof Library {
  return require('@react-native-firebase/crashlytics');
}
