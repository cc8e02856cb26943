/*
 * Renders small components and waits for the text they show. The first test goes through
 * AuthProvider with a stored account and replaced services, and signs out by a press. The query
 * tests need only the shared query client and spied apiService methods. That client outlives a
 * test, so it is emptied after each one, or the answers of one test could serve the next.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { act, render, screen, userEvent } from '@testing-library/react-native';
import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { apiService } from '@/api/apiService';
import { queryClient, reviveMountedQueries, wipeQueryCache } from '@/queries/queryClient';
import { saveOfflineSession } from '@/core/offlineSession';
import { storage } from '@/core/storage';
import { AuthProvider } from './AuthProvider';
import { useAuth } from './useAuth';
import {
  useCurrentPaidPlan,
  useDevicesQuery,
  useFirstMonthOfferQuery,
  usePaymentHistoryQuery,
  useTariffsQuery,
} from '@/queries/account';
import { jwt } from './testSession';

// AuthProvider creates its session on import. Jest lifts this call above the imports, so the
// session already gets the test services; the factory loads them itself, because the imports
// haven't run by then.
jest.mock('./services', () => ({
  sessionServices: jest.requireActual('./testSession').testSession().services,
}));

afterEach(() => {
  jest.restoreAllMocks();
  queryClient.clear();
});

const inCache = (children: ReactNode) => (
  <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
);

test('screens follow the session and change it', async () => {
  await storage.clearAll();
  // The provider starts the session as it mounts, so the token and the account must be stored
  // before the render.
  await storage.setAuthToken(jwt());
  await saveOfflineSession({ user: { id: '1', name: 'Ann', email: 'ann@example.org' } });
  function Account() {
    const { user, isAuthenticated, logout } = useAuth();
    return <Text onPress={() => void logout()}>{isAuthenticated ? user?.name : 'signed out'}</Text>;
  }
  render(
    <AuthProvider>
      <Account />
    </AuthProvider>,
  );
  await userEvent.press(await screen.findByText('Ann'));
  await screen.findByText('signed out');
});

test('a screen that stays mounted shows the devices of the account that comes next', async () => {
  const getDevices = jest.spyOn(apiService, 'getDevices');
  const answerWith = (name: string) =>
    getDevices.mockResolvedValue({ success: true, data: [{ id: '1', name }] } as never);
  function Devices() {
    return <Text>{useDevicesQuery().data?.map(({ name }) => name)}</Text>;
  }
  answerWith("Ann's phone");
  render(inCache(<Devices />));
  await screen.findByText("Ann's phone");

  // Set before the wipe, because the revived query asks again while the component stays mounted.
  answerWith("Bob's phone");
  await act(async () => {
    await wipeQueryCache();
    reviveMountedQueries();
  });
  await screen.findByText("Bob's phone");
  // One request at the mount and one after the wipe.
  expect(getDevices).toHaveBeenCalledTimes(2);
});

test('outside of the provider there is no session', () => {
  // React logs an error thrown while rendering, which is expected here and would only clutter the
  // output.
  jest.spyOn(console, 'error').mockImplementation(() => undefined);
  const Lost = () => <Text>{useAuth().user?.name}</Text>;
  expect(() => render(<Lost />)).toThrow('useAuth must be used within an AuthProvider');
});

test('one request serves all that screens ask about plans', async () => {
  const plan = { id: 'year' };
  const currentPlan = { rate_id: 2, period: 'month', devices: 5, title: 'Семья' };
  const getTariffs = jest
    .spyOn(apiService, 'getTariffs')
    .mockResolvedValue({ success: true, data: [plan], currentPlan } as never);
  function Plans() {
    const plans = useTariffsQuery().data;
    const current = useCurrentPaidPlan().data;
    const offer = useFirstMonthOfferQuery().data;
    return <Text>{JSON.stringify({ plans, current, offer })}</Text>;
  }
  render(inCache(<Plans />));
  const shown = { plans: [plan], current: currentPlan, offer: { offer: null, experiment: null } };
  // The text matches only once all three hooks have data, because JSON.stringify leaves out
  // undefined fields.
  await screen.findByText(JSON.stringify(shown));
  expect(getTariffs).toHaveBeenCalledTimes(1);
});

// The code identity_required ends in an empty list, while server_error reaches the screen as a
// message.
test.each([
  ['identity_required', 'nobody to ask for', '[]'],
  ['server_error', '', 'Не удалось загрузить историю платежей'],
])('payment history after the error %s', async (errorCode, error, shown) => {
  const ask = jest
    .spyOn(apiService, 'getPaymentHistory')
    .mockResolvedValue({ success: false, errorCode, error });
  function History() {
    const { data, error: failure } = usePaymentHistoryQuery();
    // While the answer is on its way, both are undefined and the text stays empty.
    return <Text>{failure?.message ?? JSON.stringify(data)}</Text>;
  }
  render(inCache(<History />));
  await screen.findByText(shown);
  expect(ask).toHaveBeenCalledTimes(1);
});
