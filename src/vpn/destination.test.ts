/*
 * Checks which server a connect is sent to, by hand and on automatic, and how failures change
 * that. The helper destination starts the choice, lets simulated time pass and gives the id, so
 * each expectation names one server. The tests of failures call noteFailure first and then ask for
 * the same server: the answer shows whether it was blamed, because chooseDestination waits for the
 * pending verdict. The expected ids follow from the pings below, with the cellular server left out
 * on Wi-Fi.
 */
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { saveOfflineSession } from '@/core/offlineSession';
import type { Location, Subscription } from '@/core/records';
import { storage } from '@/core/storage';
import { automaticLocation } from '@/core/storedChoices';
import { simulated } from '@/platform/testing';
import { chooseDestination, noteFailure, trust } from './destination';
import { endConnection, hostOf, pass, place, prepareConnection } from './testConnection';

const { vpn, setNetwork } = simulated;
const stockholm = place('se-1', 'SE', { name: 'Stockholm', ping: 80 });
const malmo = place('se-2', 'SE', { name: 'Malmö', ping: 40 });
const mobile = place('se-lte', 'SE', { name: 'Sweden LTE', ping: 10, isLte: true });
const berlin = place('de-1', 'DE', { name: 'Berlin', ping: 20 });
const sydney = place('au-1', 'AU', { name: 'Sydney', ping: 310 });
/**
 * The slowest comes first and the list isn't sorted by ping, so taking the first entry can't pass
 * for choosing the fastest.
 */
const all = [sydney, berlin, stockholm, mobile, malmo];

beforeEach(async () => {
  await subscriptionCache.clearCache();
  await prepareConnection(all);
  all.forEach((location) => {
    vpn.setPing(hostOf(location), location.ping!);
    // Failures are kept in module state; without this, a server blamed in one test would be
    // avoided in the next.
    trust(location);
  });
});
afterEach(endConnection);

/**
 * The choice is awaited only after the time has passed, since the measurements and the wait for a
 * verdict may need it.
 */
async function destination(asked: Location | null = null): Promise<string | undefined> {
  const choosing = chooseDestination(asked);
  await pass(10_000);
  return (await choosing)?.id;
}
const list = (locations: Location[]) => {
  jest.spyOn(subscriptionCache, 'getLocationsCachedSync').mockReturnValue(locations);
};

// For the server that is gone, Malmö (40) wins over Stockholm (80), and Sweden LTE (10) doesn't
// count on Wi-Fi. With no Swedish server listed, Berlin (20) wins over Sydney (310).
test.each<[string, Location, Location[], string]>([
  ['the chosen server', stockholm, all, 'se-1'],
  ['the same server under another id', { ...stockholm, id: 'old' }, all, 'se-1'],
  ['another one of its country where it is gone', place('old', 'SE', { name: 'Gone' }), all, 'se-2'],
  ['a regular one for a cellular one on Wi-Fi', mobile, all, 'se-2'],
  ['a cellular one where the country has no other', mobile, [berlin, mobile], 'se-lte'],
  ['the fastest of all where the country has none', stockholm, [sydney, berlin], 'de-1'],
])('by hand, a connect goes to %s', async (_case, chosen, locations, id) => {
  list(locations);
  expect(await destination(chosen)).toBe(id);
  await storage.setSelectedLocation(chosen);
  // The same choice, now from storage, must survive one failed read: the store is asked a second
  // time.
  simulated.keyValue.controls.failNext('getItem');
  expect(await destination()).toBe(id);
});

test('a cellular server stays chosen while there is no network, whichever comes next', async () => {
  setNetwork('none');
  expect(await destination(mobile)).toBe('se-lte');
});

test('left to the application, it goes where it is asked to, else to the fastest that answers', async () => {
  await automaticLocation.write(true);
  await storage.setSelectedLocation(stockholm);
  // The stored Stockholm is ignored on automatic, and Berlin (20) is the fastest regular one. A
  // server that is asked for outright wins even at 310.
  expect(await destination()).toBe('de-1');
  expect(await destination(sydney)).toBe('au-1');
  expect(await destination({ ...malmo, id: 'old' })).toBe('se-2');
  setNetwork('cellular');
  expect(await destination(mobile)).toBe('se-lte');
});

test('a free account connects to its own place, whoever asks for another', async () => {
  const subscription = { id: '1', status: 'free', canConnect: true, isActive: false } as Subscription;
  await saveOfflineSession({ user: { id: '1', name: 'Ann', telegramId: null }, subscription });
  // Berlin isn't open to this account, so the open servers compete and Malmö (40) wins; Stockholm
  // is open and is kept.
  expect(await destination(berlin)).toBe('se-2');
  expect(await destination(stockholm)).toBe('se-1');
});

test('where nothing answers a measurement, the last winner stands, under whatever id', async () => {
  await automaticLocation.write(true);
  expect(await destination()).toBe('de-1');
  jest.setSystemTime(Date.now() + 86_400_000);
  // The service has renewed the keys, and the new servers aren't known by their addresses yet.
  list(all.map((each) => ({ ...each, id: `new ${each.id}`, ping: undefined })));
  expect(await destination()).toBe('new de-1');
});

describe('a failure', () => {
  beforeEach(() => automaticLocation.write(true));

  test('sends the next connect elsewhere where the server is dead and others answer', async () => {
    vpn.setHostDead(hostOf(berlin));
    noteFailure(berlin);
    // Berlin is silent and others answer, so it is marked at once, and Malmö (40) is the fastest
    // left.
    expect(await destination(berlin)).toBe('se-2');
    await automaticLocation.write(false);
    // A country is left only when it has no server.
    expect(await destination(berlin)).toBe('de-1');
    vpn.setHostDead(hostOf(malmo));
    noteFailure(malmo);
    expect(await destination(malmo)).toBe('se-1');
  });

  test('counts where the nearest of the others are silent too, and only a far one answers', async () => {
    [berlin, mobile, malmo, stockholm].forEach((location) => vpn.setHostDead(hostOf(location)));
    noteFailure(berlin);
    expect(await destination(berlin)).toBe('au-1');
  });

  test('says nothing about a server that answers where reception is weak', async () => {
    // Even the lowest ping is now 410, above the limit of 400, so a failure is put down to
    // reception. It doesn't use up the second try either.
    all.forEach((location) => vpn.setPing(hostOf(location), 400 + location.ping!));
    for (let tries = 0; tries < 3; tries++) {
      noteFailure(berlin);
      expect(await destination(berlin)).toBe('de-1');
    }
    // A silent server is blamed in weak reception too, since the limit applies only if it answers.
    vpn.setHostDead(hostOf(berlin));
    noteFailure(berlin);
    expect(await destination(berlin)).toBe('se-2');
  });

  test('says nothing about the server where no other answers', async () => {
    all.forEach((location) => vpn.setHostDead(hostOf(location)));
    for (let tries = 0; tries < 5; tries++) {
      noteFailure(berlin);
      expect(await destination(berlin)).toBe('de-1');
    }
    // Nor is it forgotten which servers are near.
    await automaticLocation.write(false);
    // Measurements in which nobody answered aren't merged into the cache, so Malmö is still known
    // to be nearer than Stockholm.
    expect(await destination(place('old', 'SE', { name: 'Gone' }))).toBe('se-2');
  });

  test('gives a server that answers a second try, and counts for an hour or until the user picks it', async () => {
    // Weak reception loses one question or another.
    vpn.controls.failNext('measureTcpPing');
    noteFailure(berlin);
    expect(await destination(berlin)).toBe('de-1');
    noteFailure(berlin);
    expect(await destination(berlin)).toBe('se-2');
    trust(berlin);
    expect(await destination(berlin)).toBe('de-1');

    vpn.setHostDead(hostOf(berlin));
    noteFailure(berlin);
    expect(await destination(berlin)).toBe('se-2');
    // After an hour the mark has run out, though the host is still silent. The second try given
    // above is as old, so the next failure of an answering Berlin is forgiven again.
    jest.setSystemTime(Date.now() + 3_600_000);
    expect(await destination(berlin)).toBe('de-1');
    vpn.setHostDead(hostOf(berlin), false);
    noteFailure(berlin);
    expect(await destination(berlin)).toBe('de-1');
  });

  test('counts at once for those that stand in: the fault may be that of a whole country', async () => {
    const next = [];
    // Berlin's first failure uses up the second try that all servers share. Its next one counts
    // and leads to Malmö (40); Malmö's and Stockholm's first ones count at once and lead to
    // Stockholm (80) and Sydney (310).
    for (const failing of [berlin, berlin, malmo, stockholm]) {
      noteFailure(failing);
      next.push(await destination(failing));
    }
    expect(next).toEqual(['de-1', 'se-2', 'se-1', 'au-1']);
  });
});
