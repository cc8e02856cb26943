import * as Library from 'react-native-keychain';
import { createSerialChain } from '@/tools/serialChain';
import { createLimit } from '@/tools/withTimeout';
import type { Keychain } from './types';

/**
 * Some systems' keychains don't answer now and then. Without an end to that, nobody could sign in or out any more. The
 * limit leaves time for the many entries that a new server list brings, which the library writes one after another.
 */
const limited = createLimit(15_000, 'The keychain gives no answer');

/** Stands for an empty secret, which the library refuses. */
const EMPTY = '\u0000';

/**
 * The library removes an entry at once, while its writes wait for one another: a secret that was still being written
 * would be there again after its removal. So whatever concerns one entry goes in the order it was asked for.
 */
const chains = new Map<string, ReturnType<typeof createSerialChain>>();

function inOrder<T>(service: string, work: () => Promise<T>): Promise<T> {
  const chain = chains.get(service) ?? createSerialChain();
  chains.set(service, chain);
  return chain(() => limited(work()));
}

/** Puts each entry back to how it was last known, or is meant, to be. */
const restorers = new Map<string, () => Promise<void>>();

/**
 * A change that was given up may still be made, much later. Whoever asked for it was told that it had failed, and the
 * entry may have changed since: it is then put back, which is also what a call without `work` does.
 */
function change(service: string, work?: () => Promise<void>): Promise<void> {
  let isGivenUp = false;
  const changed = inOrder(service, async () => {
    const make = work ?? restorers.get(service);
    await make?.();
    if (isGivenUp) change(service).catch(() => undefined);
    else if (make) restorers.set(service, make);
  });
  return changed.catch((error) => {
    isGivenUp = true;
    throw error;
  });
}

async function write(account: string, password: string, service: string): Promise<void> {
  const stored = await Library.setGenericPassword(account, password || EMPTY, {
    service,
    accessible: Library.ACCESSIBLE.AFTER_FIRST_UNLOCK_THIS_DEVICE_ONLY,
  });
  if (stored === false) throw new Error('The keychain refused the entry');
}

async function remove(service: string): Promise<void> {
  // What was to go, as at a logout, must not come back, however the removal ends.
  restorers.set(service, () => remove(service));
  const removed = await Library.resetGenericPassword({ service });
  if (removed === false) throw new Error('The keychain kept the entry');
}

export const keychain: Keychain = {
  setGenericPassword: (account, password, { service }) =>
    change(service, () => write(account, password, service)),
  getGenericPassword: ({ service }) =>
    inOrder(service, async () => {
      const entry = await Library.getGenericPassword({ service });
      if (!restorers.has(service)) {
        restorers.set(service, () =>
          entry ? write(entry.username, entry.password, service) : remove(service),
        );
      }
      if (!entry) return false;
      return { username: entry.username, password: entry.password === EMPTY ? '' : entry.password };
    }),
  resetGenericPassword: ({ service }) => change(service, () => remove(service)),
};
