import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { createSerialChain } from '@/tools/serialChain';
import { keyValueStore } from '@/platform/keyValueStore';
import { parseList } from '@/tools/jsonRecord';
import type { DiagnosticsReport } from './diagnosticsReport';

export const MAX_PENDING_REPORTS = 10;
/** In characters. Android stores more than 2 MB under a key, but can't read it any more. */
const MAX_STORED_LENGTH = 1_000_000;
const KEY = APP_STORAGE_KEYS.diagnosticsPendingReports;

const inOrder = createSerialChain();

/** The reports that the backend hasn't answered yet, oldest first; they survive a restart. */
export const pendingReports = {
  /** False when `mayAdd` no longer holds once its turn has come. */
  add: (report: DiagnosticsReport, mayAdd: () => boolean): Promise<boolean> =>
    inOrder(async () => {
      const reports = await read();
      if (!mayAdd()) return false;
      await write([...reports, report]);
      return true;
    }),
  remove: (id: string): Promise<void> =>
    inOrder(async () => write((await read()).filter((report) => report.client_report_id !== id))),
  clear: (): Promise<void> => inOrder(() => write([])),
  list: (): Promise<DiagnosticsReport[]> => inOrder(read),
};

async function read(): Promise<DiagnosticsReport[]> {
  const text = await keyValueStore.getItem(KEY).catch(() => null);
  return parseList<DiagnosticsReport>(text).filter((report) => report?.client_report_id);
}

async function write(reports: DiagnosticsReport[]): Promise<void> {
  const newest = reports.slice(-MAX_PENDING_REPORTS);
  let text = JSON.stringify(newest);
  while (text.length > MAX_STORED_LENGTH) {
    newest.shift();
    text = JSON.stringify(newest);
  }
  try {
    await keyValueStore.setItem(KEY, text);
  } catch {
    // The report is on its way all the same; only a restart would lose it.
  }
}
