/*
 * Tests how the query cache is written to storage, restored at a start, wiped, and refreshed when
 * the network returns. Tests share the real `queryClient` and the simulated key-value store;
 * unmounting and clearing the client imitates a restart, because only the stored copy survives it.
 */
import { useQuery } from '@tanstack/react-query';
import { PersistQueryClientProvider } from '@tanstack/react-query-persist-client';
import { render, screen, waitFor } from '@testing-library/react-native';
import { Text } from 'react-native';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import {
  DEVICES_QUERY_KEY,
  QUERY_CACHE_STORE_KEY,
  queryClient,
  USER_QUERY_KEY,
  wipeQueryCache,
} from './queryClient';
import { simulated } from '@/platform/testing';
import { queryCachePersistence, registerQueryNetworkSync } from './persistence';

afterEach(() => queryClient.clear());

const stored = () => simulated.keyValue.entries.get(QUERY_CACHE_STORE_KEY) ?? '';

/**
 * Shows "nobody" until the user query has data, so the text tells whether anything was restored.
 */
function Name({ queryFn, staleTime }: { queryFn: () => Promise<string>; staleTime?: number }) {
  const { data } = useQuery({ queryKey: USER_QUERY_KEY, queryFn, staleTime });
  return <Text>{data ?? 'nobody'}</Text>;
}

function draw(queryFn: () => Promise<string>, staleTime?: number) {
  return render(
    <PersistQueryClientProvider client={queryClient} persistOptions={queryCachePersistence}>
      <Name queryFn={queryFn} staleTime={staleTime} />
    </PersistQueryClientProvider>,
  );
}

test('a start shows what the last one knew, without secrets', async () => {
  const first = draw(async () => 'Ann');
  await screen.findByText('Ann');
  // The device's name must reach storage but its `vlessConfig` must not; the second query opts out
  // as a whole through `meta.persist`.
  queryClient.setQueryData(DEVICES_QUERY_KEY, [{ id: 'd1', name: 'Phone', vlessConfig: 'vless://key@host' }]);
  await queryClient.prefetchQuery({
    queryKey: ['account-deletion'],
    queryFn: () => 'pending',
    meta: { persist: false },
  });
  await waitFor(() => expect(stored()).toContain('Phone'), { timeout: 3000 });
  expect(stored()).not.toMatch(/vless|account-deletion/);

  first.unmount();
  queryClient.clear();
  // This request never settles, so "Ann" can only come from storage.
  draw(() => new Promise(() => undefined));
  await screen.findByText('Ann');
});

test('a wipe leaves nothing stored, not for a moment', async () => {
  draw(async () => 'Ann');
  await screen.findByText('Ann');
  queryClient.setQueryData(DEVICES_QUERY_KEY, [{ id: 'd1', name: 'Phone' }]);
  await waitFor(() => expect(stored()).toContain('Phone'), { timeout: 3000 });
  await new Promise((resolve) => setTimeout(resolve, 1100)); // so that the next change is stored at once
  // Watching each write, instead of the final content, catches an old copy that is stored briefly
  // and then overwritten.
  const written = jest.spyOn(simulated.keyValue.api, 'setItem');
  await wipeQueryCache();
  await waitFor(() => expect(written).toHaveBeenCalled());
  expect(JSON.stringify(written.mock.calls)).not.toMatch(/Ann|Phone/);
  written.mockRestore();
});

test('what was read before the clock was set back is shown, and read again', async () => {
  // "Ann" is stored with a time 30 days ahead. Once the real clock is back, her age is negative,
  // which a plain comparison with the one-hour `staleTime` would call fresh; the test expects a
  // request anyway.
  const clock = jest.spyOn(Date, 'now').mockReturnValue(Date.now() + 30 * 86_400_000);
  const first = draw(async () => 'Ann', 3_600_000);
  await waitFor(() => expect(stored()).toContain('Ann'), { timeout: 3000 });
  first.unmount();
  queryClient.clear();
  clock.mockRestore();
  draw(() => new Promise(() => undefined), 3_600_000);
  await screen.findByText('Ann');
  expect(queryClient.isFetching()).toBe(1);
});

test('what is older than a day is dropped', async () => {
  // One millisecond over a day (86,400,000 ms), so the copy is just past the limit. The running
  // request shows that restoring has finished, and "nobody" that nothing came of it.
  const client = {
    timestamp: Date.now() - 86_400_001,
    buster: '',
    clientState: {
      mutations: [],
      queries: [{ queryKey: ['user'], queryHash: '["user"]', state: { data: 'Ann', status: 'success' } }],
    },
  };
  simulated.keyValue.entries.set(QUERY_CACHE_STORE_KEY, JSON.stringify(client));
  draw(() => new Promise(() => undefined));
  await waitFor(() => expect(queryClient.isFetching()).toBe(1));
  screen.getByText('nobody');
});

test('the return of the network refreshes once', async () => {
  const refresh = jest.spyOn(subscriptionCache, 'refresh').mockResolvedValue([]);
  const invalidate = jest.spyOn(queryClient, 'invalidateQueries');
  const stop = registerQueryNetworkSync();
  // Only the step from "none" to "wifi" may refresh. Changing from "wifi" to "cellular" is no
  // return of the network, so one refresh is expected after all four changes.
  simulated.setNetwork('cellular');
  expect(invalidate).not.toHaveBeenCalled();
  simulated.setNetwork('none');
  simulated.setNetwork('wifi');
  simulated.setNetwork('cellular');
  await waitFor(() => expect(refresh).toHaveBeenCalledTimes(1));
  // Compares the first part of each invalidated key, in order; a further or repeated invalidation
  // would fail here too.
  expect(invalidate.mock.calls.map(([filter]) => filter?.queryKey?.[0])).toEqual([
    'user',
    'subscription',
    'devices',
    'support',
  ]);
  stop();
  jest.restoreAllMocks();
});
