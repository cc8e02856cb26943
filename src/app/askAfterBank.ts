import { appEvents } from '@/core/events';
import { rootNavigationRef } from '@/navigation/navigate';
import { onReturn } from '@/platform/appState/onReturn';
import { delay } from '@/tools/withTimeout';

/** The service may learn only a moment after the user that a bank has paid. */
const QUESTIONS = 3;
const PAUSE_MS = 15_000;

/**
 * Asks what became of payments, now and on each way back from a bank, until the result is called. `ask` answers
 * whether one may still go through. The screens named tell of it by themselves, so the questions wait until they close.
 */
export function askAfterBank(ask: () => Promise<boolean>, telling: string[]): () => void {
  let latest = 0;
  const isTold = () => {
    const state = rootNavigationRef.isReady() ? rootNavigationRef.getRootState() : undefined;
    return state?.routes.some(({ name }) => telling.includes(name)) ?? false;
  };
  const begin = async () => {
    const mine = ++latest;
    let asked = 0;
    while (mine === latest && asked < QUESTIONS) {
      if (!isTold()) {
        if (!(await ask())) return;
        asked++;
      }
      await delay(PAUSE_MS);
    }
  };
  void begin();
  const stops = [appEvents.on('YooKassaReturn', begin), onReturn(begin)];
  return () => {
    latest = -1;
    stops.forEach((stop) => stop());
  };
}
