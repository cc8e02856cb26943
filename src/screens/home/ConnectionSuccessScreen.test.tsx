/*
 * Drives the success screen through its Continue and Back buttons, with the VPN session and the
 * offers request replaced by mocks. The simulated key-value store tells whether an offer was noted
 * as shown, and the current route tells where the user ended up.
 */
import { act, screen, userEvent } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { normalizeGrowthOffer } from '@/api/commerceRecords';
import type { RouteParams } from '@/navigation/routes';
import { simulated } from '@/platform/testing';
import * as useVpn from '@/vpn/useVpn';
import { account, renderScreen } from '../testScreen';
import { ConnectionSuccessScreen } from './ConnectionSuccessScreen';

const user = userEvent.setup();
/**
 * The session is known in every case here, so isConnected alone decides whether the screen may
 * stay.
 */
const open = (isConnected = true, params?: RouteParams['ConnectionSuccess']) => {
  jest
    .spyOn(useVpn, 'useVpnSession')
    .mockReturnValue({ isKnown: true, isConnected } as ReturnType<typeof useVpn.useVpnSession>);
  return renderScreen('ConnectionSuccess', ConnectionSuccessScreen, account(), params);
};
/**
 * Replaces the answer for later requests; without ids the list is empty and Continue has nothing
 * to offer.
 */
function offer(...ids: string[]) {
  const offers = ids.map((id) => normalizeGrowthOffer({ id, kind: 'subscription', amount_rub: 1990 })!);
  jest.spyOn(apiService, 'getGrowthOffers').mockResolvedValue({ success: true, data: { offers } as never });
}
afterEach(() => jest.restoreAllMocks());

test.each([
  [undefined, 'The tunnel hides your IP'],
  [{ locationLabel: 'Sweden' }, 'Sweden'],
  [{ tunnelIp: '192.0.2.7', locationLabel: 'Sweden' }, '192.0.2.7 · Sweden'],
])('with %j the address is hidden by "%s"', async (params, detail) => {
  offer();
  await open(true, params);
  screen.getByText(detail);
  // Without the address of a store there is nowhere to rate the application.
  expect(screen.queryByText('Enjoying Corvath?')).toBeNull();
});

test('going on leads to the first offer once, later and without an offer back', async () => {
  // Each pass mounts a new screen and unmounts it, but the stored notes last from one pass to the
  // next.
  const goOn = async () => {
    const { route, unmount } = await open();
    await user.press(screen.getByRole('button', { name: 'Continue' }));
    const reached = route();
    unmount();
    return reached;
  };
  // An offer with another id is passed over, and the user goes back to About.
  offer('addon_3gb');
  expect(await goOn()).toMatchObject({ name: 'About' });
  offer('intro_year');
  expect(await goOn()).toMatchObject({
    name: 'GrowthOffer',
    params: { offerId: 'intro_year', context: 'first_connect_intro', source: 'connection_success' },
  });
  expect(simulated.keyValue.entries.get('@corvath:growth:seen:intro_year:1')).toBe('true');
  // The same offer is still served, but the note from the pass before now holds it back.
  expect(await goOn()).toMatchObject({ name: 'About' });
});

test('an offer that comes after the user has left counts as not shown', async () => {
  offer('intro_year');
  await open();
  // Takes the prepared answer before the mock is replaced, so that the late reply carries the very
  // same offer.
  const { data } = await apiService.getGrowthOffers();
  let answer = () => {};
  jest.spyOn(apiService, 'getGrowthOffers').mockReturnValue(
    new Promise((resolve) => {
      answer = () => resolve({ success: true, data: data! });
    }),
  );
  // This press starts a request that stays open until answer is called, which leaves time to go
  // back first.
  await user.press(screen.getByRole('button', { name: 'Continue' }));
  await user.press(screen.getByRole('button', { name: 'Back' }));
  await act(async () => answer());
  expect(simulated.keyValue.entries.get('@corvath:growth:seen:intro_year:1')).toBeUndefined();
});

test('nobody is called protected without a tunnel', async () => {
  offer();
  const { route } = await open(false);
  expect(route()?.name).toBe('About');
});
