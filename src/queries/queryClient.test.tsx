/*
 * Mounts a component on the shared client, wipes the cache under it and checks that the revival
 * moves it to a new entry read for the next account. The account has to change between the wipe
 * and the revival, because the revival fetches at once.
 */
import { QueryClientProvider, useQuery } from '@tanstack/react-query';
import { act, render, screen, waitFor } from '@testing-library/react-native';
import { Text } from 'react-native';
import { queryClient, reviveMountedQueries, wipeQueryCache } from './queryClient';

let account = 'Ann';

function Devices() {
  const { data } = useQuery({ queryKey: ['devices'], queryFn: async () => `${account}'s phone` });
  return <Text>{data ?? 'loading'}</Text>;
}

afterEach(() => queryClient.clear());

test('a screen that stays mounted over a change of account shows the new one', async () => {
  render(
    <QueryClientProvider client={queryClient}>
      <Devices />
    </QueryClientProvider>,
  );
  await screen.findByText("Ann's phone");

  await wipeQueryCache();
  expect(queryClient.getQueryCache().getAll()).toEqual([]);
  account = 'Bob';
  act(reviveMountedQueries);
  await screen.findByText("Bob's phone");

  // From then on it follows the new entry.
  account = 'Cid';
  // The invalidation reaches the component only if its observer now hangs on the new entry.
  await act(() => queryClient.invalidateQueries({ queryKey: ['devices'] }));
  await waitFor(() => screen.getByText("Cid's phone"));
});
