import { apiService } from '../src/api/apiService';
import { subscriptionCache } from '../src/catalogue/subscriptionCache';
import { simulated } from '../src/platform/testing';
import type { Measurement } from './measure';

const LOCATIONS = 100;

/** The keychain is slow, and a connect may be waiting for it: what it holds already must not be written again. */
export async function run(): Promise<Measurement[]> {
  const lines = Array.from(
    { length: LOCATIONS },
    (_, index) => `vless://user@s${index}.example:443#${index}`,
  );
  const subscription_base64 = Buffer.from(lines.join('\n')).toString('base64');
  Object.assign(apiService, {
    getVlessSubscription: async () => ({
      success: true,
      data: { subscription_url: '', subscription_base64 },
    }),
    getLocations: async () => ({ success: true, data: [] }),
  });
  if ((await writesOfRefresh()) < LOCATIONS) throw new Error('The servers were not stored');
  // The time of the refresh is always news.
  const name = `keychain entries that a refresh of ${LOCATIONS} unchanged locations writes`;
  return [{ name, value: await writesOfRefresh(), limit: 1 }];
}

async function writesOfRefresh(): Promise<number> {
  const { calls } = simulated.keychain.controls;
  calls.length = 0;
  await subscriptionCache.refresh();
  // `refresh` doesn't wait for the servers to be stored.
  await new Promise((resolve) => setTimeout(resolve, 0));
  return calls.filter(
    ({ operation, args }) =>
      operation === 'setGenericPassword' &&
      /subscription|location/.test((args[2] as { service: string }).service),
  ).length;
}
