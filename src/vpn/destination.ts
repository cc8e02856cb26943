import { forgetFailure, markFailed, preferWorking } from '@/catalogue/failedServers';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { fetchIsOnline } from '@/core/reachability';
import type { Location } from '@/core/records';
import { storage } from '@/core/storage';
import { automaticLocation } from '@/core/storedChoices';
import { findListed, isSameCountry, successorOf } from '@/servers/pickLocation';
import { applyTcpPingsToLocations, isNativeTcpPingAvailable } from '@/servers/pings';
import { isWithinLast } from '@/tools/dates';
import { withTimeout } from '@/tools/withTimeout';
import { openToAccount, storedLocations } from './locations';

const VERDICT_LIMIT_MS = 4500;
const OTHERS_NEARBY = 6;
const OTHERS_ELSEWHERE = 12;
/** Where no answer is quicker, reception is weak: connects fail whatever the server. */
const WEAK_MS = 400;
const SECOND_TRY_EVERY_MS = 3_600_000;

/**
 * Where a connect goes; every way to connect asks here. By hand that is the chosen server, else another one of its
 * country, as long as that has any. Left to the application it is the server that is asked for, else the fastest.
 */
export async function chooseDestination(asked: Location | null): Promise<Location | null> {
  if (pending) await withTimeout(pending.verdict, VERDICT_LIMIT_MS, () => undefined);
  const isAutomatic = await readIsAutomatic();
  const wanted = asked ?? (await readChoice());
  const stored = await storedLocations();
  const listed = stored.length > 0 || wanted ? stored : await subscriptionCache.getLocations();
  const open = await openToAccount(listed);

  const found = findListed(wanted, open);
  const isNear = (location: Location) => location === found || isSameCountry(location, wanted);
  const nearby = isAutomatic ? [] : await usable(open.filter(isNear));
  const candidates = nearby.length > 0 ? nearby : await usable(open);
  const own = found && candidates.includes(found) ? found : wanted && successorOf(wanted, nearby);
  const chosen = own ?? (await subscriptionCache.bestLocation({ among: candidates })) ?? wanted;

  // A list that was renewed while the servers were measured names them by other ids.
  const present = subscriptionCache.getLocationsCachedSync();
  // Where it is due, the next one is read from here on.
  void subscriptionCache.refreshIfDue();
  return findListed(chosen, present) ?? chosen;
}

/** The server that the user has chosen; null where the choice is left to the application. */
export async function readChoice(): Promise<Location | null> {
  if (await readIsAutomatic()) return null;
  return twice(storage.getSelectedLocation).catch(() => null);
}

/** A connect makes the user's choice only where there is none yet, and never of a server that stood in for another. */
export async function keepFirstChoice(location: Location, asked: Location | null): Promise<void> {
  if (asked && asked.id !== location.id) return;
  const isSameSession = storage.sameSession();
  const held = await storage.getSelectedLocation();
  if (!held && isSameSession()) await storage.setSelectedLocation(location);
}

const readIsAutomatic = () => twice(automaticLocation.read).catch(() => automaticLocation.byDefault);

/** The store may fail once, and a connect must not go elsewhere for that. */
const twice = <T>(read: () => Promise<T>) => read().catch(read);

/** Those that are available, answer in this network and haven't failed of late. */
async function usable(locations: Location[]): Promise<Location[]> {
  return preferWorking(await subscriptionCache.getEligibleLocationsForCurrentNetwork(locations));
}

/** The failure of which it is still being found out whose fault it was. */
let pending: { id: string; verdict: Promise<void> } | null = null;
/** When a server that answers has failed, and got a second try. The next such failure counts, whichever server it is. */
let forgivenAt = 0;

/** A tunnel has held, or the next one is to go to another place. */
export function grantSecondTry(): void {
  forgivenAt = 0;
}

/** A connect has failed, or a tunnel broken. The next connect waits until it is known whether the server is to blame. */
export function noteFailure(location: Location): void {
  const mine = { id: location.id, verdict: Promise.resolve() };
  pending = mine;
  mine.verdict = isToBlame(location).then(
    (isGuilty) => {
      if (isGuilty && pending === mine) markFailed(location);
    },
    () => undefined,
  );
}

/** The server works, or the user has picked it from a list: whatever happened before no longer counts. */
export function trust(location: Location): void {
  if (pending?.id === location.id) pending = null;
  forgetFailure(location);
}

/** In a tunnel or a lift no server answers, and none of them is to blame. */
async function isToBlame(failed: Location): Promise<boolean> {
  const uriById = await storage.getVlessUriById();
  const others = othersThan(failed, await storedLocations()).filter(({ id }) => Object.hasOwn(uriById, id));
  if (others.length === 0 || !isNativeTcpPingAvailable()) return fetchIsOnline();

  const measure = (location: Location) => applyTcpPingsToLocations([location], uriById);
  // At the edge of a dead zone, one question is easily lost.
  const ofFailed = [failed, failed, failed].map(measure);
  const ofOthers = others.map(measure);
  const [own, other] = await Promise.all([firstPing(ofFailed), firstPing(ofOthers)]);
  if (other === null) return false;
  if (own !== null && Math.min(own, other) > WEAK_MS) return false;
  if (own !== null && !isWithinLast(SECOND_TRY_EVERY_MS, forgivenAt)) {
    forgivenAt = Date.now();
    return false;
  }
  // The pings decide which server stands in, so the slow ones are waited for too.
  const measured = (await Promise.all([...ofFailed, ...ofOthers])).flat();
  subscriptionCache.mergePingResults([...measured, ...measured.filter(({ ping }) => ping !== undefined)]);
  return true;
}

/** Null when none answers. */
function firstPing(measuring: Promise<Location[]>[]): Promise<number | null> {
  const pings = measuring.map(async (each) => (await each)[0]?.ping ?? Promise.reject(new Error('silent')));
  return Promise.any(pings).catch(() => null);
}

/** Some servers of the same country, which may have to stand in, and some of others. */
function othersThan(failed: Location, listed: readonly Location[]): Location[] {
  const pingOf = ({ ping }: Location) => ping ?? Number.MAX_VALUE;
  const others = listed
    .filter(({ id, isAvailable }) => id !== failed.id && isAvailable !== false)
    .sort((a, b) => pingOf(a) - pingOf(b));
  const nearby = others.filter((other) => isSameCountry(other, failed));
  const elsewhere = others.filter((other) => !isSameCountry(other, failed));
  return [...nearby.slice(0, OTHERS_NEARBY), ...elsewhere.slice(0, OTHERS_ELSEWHERE)];
}
