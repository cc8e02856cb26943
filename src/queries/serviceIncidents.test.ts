/*
 * Runs the filter for resolved incidents against the simulated store, where the ids seen so far
 * lie as a JSON list. What a call returns and what it leaves in the store are checked separately,
 * since an earlier call decides what a later one shows.
 */
import type { ServiceIncident } from '@/api/endpoints/telemetry';
import { simulated } from '@/platform/testing';
import { filterResolvedForThisDevice } from './serviceIncidents';

const KEY = '@corvath:seen_service_incident_ids';
const incident = (id: string, status: string) => ({ id, status }) as ServiceIncident;
const shown = async (...incidents: ServiceIncident[]) =>
  (await filterResolvedForThisDevice(incidents)).map(({ id }) => id);
const seen = () => JSON.parse(simulated.keyValue.entries.get(KEY)!);

test('only who saw an incident hears that it is over', async () => {
  expect(await shown(incident('old', 'resolved'), incident('new', 'investigating'))).toEqual(['new']);
  // Only 'new' was stored as open by the call before; 'old' was resolved at first sight and is
  // never added.
  expect(await shown(incident('old', 'resolved'), incident('new', 'resolved'))).toEqual(['new']);
  expect(seen()).toEqual(['new']);
});

test('two lists that arrive together are both remembered', async () => {
  await Promise.all([shown(incident('a', 'identified')), shown(incident('b', 'monitoring'))]);
  expect(seen()).toEqual(['a', 'b']);
});

test('the oldest sightings are forgotten first', async () => {
  const ids = Array.from({ length: 80 }, (_, index) => `i${index}`);
  await shown(...ids.map((id) => incident(id, 'investigating')));
  // Seeing i0 again doesn't renew its place at the front, so with 'latest' as the 81st id it is i0
  // that falls out.
  await shown(incident('i0', 'investigating'), incident('latest', 'investigating'));
  expect(seen()).toEqual([...ids.slice(1), 'latest']);
});

test.each(['{', '{"id":1}'])('an unreadable list counts as empty: %s', async (text) => {
  simulated.keyValue.entries.set(KEY, text);
  expect(await shown(incident('a', 'resolved'))).toEqual([]);
  // A failed write must not cost the user the incident itself.
  simulated.keyValue.controls.failNext('setItem', new Error('disk full'));
  expect(await shown(incident('b', 'identified'))).toEqual(['b']);
});
