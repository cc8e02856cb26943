import { apiService } from '@/api/apiService';
import { isSameCountry, lowestPing } from '@/servers/pickLocation';
import { isNativeTcpPingAvailable, measureTcpRttMs } from '@/servers/pings';
import { preferWorking } from '@/catalogue/failedServers';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { parseHostPortFromVlessUri } from '@/servers/subscriptionLink';
import { trackNow } from '@/core/analyticsPort';
import type { Location } from '@/core/records';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { isWithinLast } from '@/tools/dates';
import { withTimeout } from '@/tools/withTimeout';
import { VPNNativeModule } from './nativeBridge';
import { openToAccount } from './locations';
import { announceMove } from './networkMoveNotice';
import { isUnderWay } from './rules';
import { vpnMachine } from './vpnMachine';

/** One change of network, over all attempts to follow it. */
export interface Transition {
  /** Where the tunnel was when the device left Wi-Fi. */
  originId?: string;
}

const ORIGIN_KEY = APP_STORAGE_KEYS.networkSwitchOriginLocationId;
const PROBE_TIMEOUT_MS = 4000;
const NATIVE_SWITCH_LIMIT_MS = 30_000;
const LTE_PING_ALLOWANCE = 1.25;
/** A move that takes longer no longer keeps the next one from starting. */
const MOVE_LIMIT_MS = 60_000;

type Method = 'fast' | 'reconnect';

let running: { since: number } | null = null;
let followedTo: string | null = null;

/** Moves the tunnel to the country's best server for a cellular network. False when that is to be tried again. */
export function moveToCellular(transition: Transition): Promise<boolean> {
  return withCurrentLocation(async (current, intent) => {
    const isReachable = await probe(current).catch(() => true);
    let best = await bestCellularLocation(current);
    if (best?.id === current.id && !isReachable) best = await bestCellularLocation(current, current.id);
    if (!best) {
      recordDecision('skipped', 'no_candidate', isReachable);
      return true;
    }

    const isUpgrade = best.isLte && !current.isLte;
    const isFastEnough =
      current.ping === undefined || (best.ping ?? Infinity) <= current.ping * LTE_PING_ALLOWANCE;
    if (best.id === current.id || (isReachable && !(isUpgrade && isFastEnough))) {
      const reason = best.id === current.id ? 'already_best' : isUpgrade ? 'lte_ping_worse' : 'current_ok';
      recordDecision('stay', reason, isReachable);
      return true;
    }

    const reason = isReachable ? 'lte_preferred' : 'current_unreachable';
    recordDecision('switch', reason, isReachable);
    const target = best;
    return carryOut(target, intent, {
      // Only the first attempt tells the origin: a later one may start from where the failed one has led.
      before: () =>
        storage.setString(ORIGIN_KEY, (transition.originId ??= current.id)).catch(() => undefined),
      after: () => announceMove(current, target, { isReachable, reason, direction: 'to_cellular' }),
    });
  });
}

/** Moves the tunnel back to where it was before the device left Wi-Fi. False when that is to be tried again. */
export function returnToWifi(): Promise<boolean> {
  return withCurrentLocation(async (current, intent) => {
    const originId = (await storage.getString(ORIGIN_KEY))?.trim();
    if (!originId) {
      recordDecision('skipped', 'no_origin_marker');
      return true;
    }
    if (originId === current.id) {
      await storage.remove(ORIGIN_KEY);
      recordDecision('stay', 'already_at_origin');
      return true;
    }
    const origin = await findOrigin(originId, current);
    if (!origin) {
      await storage.remove(ORIGIN_KEY);
      recordDecision('skipped', 'origin_unavailable');
      return true;
    }
    if (!(await probe(origin).catch(() => false))) {
      recordDecision('stay', 'origin_unreachable', false);
      return true;
    }

    const reason = 'returned_to_origin';
    recordDecision('switch', reason, true);
    return carryOut(origin, intent, {
      after: async () => {
        // An entry that can't be removed goes at the next return, which finds the tunnel there already.
        await storage.remove(ORIGIN_KEY).catch(() => undefined);
        announceMove(current, origin, { isReachable: true, reason, direction: 'to_wifi' });
      },
    });
  });
}

/** Whether the tunnel is at this location because it followed the network there, not because a server failed. */
export function hasFollowedNetworkTo(locationId: string): boolean {
  return followedTo === locationId;
}

export function recordDecision(
  action: 'switch' | 'stay' | 'skipped',
  reason: string,
  isReachable: boolean | null = null,
): void {
  trackNow('network_switch_decision', { action, reason, current_reachable: isReachable });
}

/** Runs one move at a time, and only for a tunnel that is up. */
async function withCurrentLocation(
  move: (current: Location, intent: number) => Promise<boolean>,
): Promise<boolean> {
  if (running && isWithinLast(MOVE_LIMIT_MS, running.since)) {
    recordDecision('skipped', 'switch_in_progress');
    return false;
  }
  const { state, context } = vpnMachine.getSnapshot();
  if (state !== 'connected' || !context.location) {
    recordDecision('skipped', `vpn_state_${state}`);
    return false;
  }
  const mine = { since: Date.now() };
  running = mine;
  try {
    return await move(context.location, vpnMachine.getConnectionIntentVersion());
  } catch {
    return false;
  } finally {
    if (running === mine) running = null;
  }
}

async function carryOut(
  target: Location,
  intent: number,
  { before, after }: { before?: () => Promise<void>; after: () => Promise<void> | void },
): Promise<boolean> {
  if (isOvertaken(intent)) return true;
  const startedAt = Date.now();
  const record = (method: Method, errorCode: string | null) => {
    const durationMs = Date.now() - startedAt;
    trackNow(
      'network_switch_result',
      { ok: errorCode === null, duration_ms: durationMs, method, error_code: errorCode },
      { status: errorCode ? 'failed' : 'success', durationMs, ...(errorCode && { errorCode }) },
    );
  };

  let method: Method = 'fast';
  try {
    await before?.();
    followedTo = target.id;
    if (!(await switchFast(target, intent))) {
      if (isOvertaken(intent)) return true;
      method = 'reconnect';
      const answer = await vpnMachine.switchLocation(target, { expectedIntentVersion: intent });
      if (answer === 'superseded') return true;
      if (!answer) {
        record(method, 'SESSION_NOT_ALLOWED');
        return true;
      }
      // The answer only says that the connect was tried.
      const { state, context } = vpnMachine.getSnapshot();
      if (state !== 'connected' || context.location?.id !== target.id) throw new Error('not connected');
    }
  } catch {
    record(method, 'SWITCH_FAILED');
    return false;
  }
  record(method, null);
  await after();
  return true;
}

/** The user has asked for something else since, or switched off: a change of the network must not undo that. */
function isOvertaken(intent: number): boolean {
  return vpnMachine.getConnectionIntentVersion() !== intent || !isUnderWay(vpnMachine.getSnapshot());
}

/** Moves inside the running tunnel, where the native module can do that. */
async function switchFast(target: Location, intent: number): Promise<boolean> {
  const native = VPNNativeModule;
  if (!native?.switchServer) return false;
  const uri = await storage.getVlessUriForLocationId(target.id).catch(() => null);
  if (!uri || isOvertaken(intent)) return false;
  const moved = await withTimeout(native.switchServer(uri), NATIVE_SWITCH_LIMIT_MS, () => false).catch(
    () => false,
  );
  return Boolean(moved) && !isOvertaken(intent) && vpnMachine.applyNativeServerSwitch(target, uri);
}

/** Whether the location's server answers; one that can't be asked counts as answering. */
async function probe({ id }: Location): Promise<boolean> {
  const uri = await storage.getVlessUriForLocationId(id);
  const server = uri ? parseHostPortFromVlessUri(uri) : null;
  if (!server || !isNativeTcpPingAvailable()) return true;
  return (await measureTcpRttMs(server.host, server.port, PROBE_TIMEOUT_MS)) !== null;
}

async function bestCellularLocation(current: Location, excludedId?: string): Promise<Location | null> {
  const others = (await sameCountryLocations(current)).filter(({ id }) => id !== excludedId);
  const candidates = preferWorking(others);
  if (candidates.length === 0) return null;
  const { data } = await apiService.pingLocations(candidates);
  const measured = (data?.length ? data : candidates).filter(({ ping }) => ping !== undefined);
  return lowestPing(measured.filter(({ isLte }) => isLte)) ?? lowestPing(measured);
}

/** Ids change with anything in a server's line. The fastest regular server then stands in for the former one. */
async function findOrigin(id: string, current: Location): Promise<Location | null> {
  const nearby = await sameCountryLocations(current);
  const isListed = subscriptionCache.getLocationsCachedSync().some((location) => location.id === id);
  if (isListed || !current.isLte) return nearby.find((location) => location.id === id) ?? null;
  return lowestPing(nearby.filter(({ isLte }) => !isLte));
}

/** Only those that the account may use: if none of them suits the new network, the tunnel stays where it is. */
async function sameCountryLocations(current: Location): Promise<Location[]> {
  const locations = await subscriptionCache.getLocations(false).catch(() => []);
  return (await openToAccount(locations)).filter(
    (location) => location.isAvailable !== false && isSameCountry(location, current),
  );
}
