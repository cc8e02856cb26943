/*
 * Drives the locations screen the way a user does, with catalogue and API calls replaced by spies.
 * Each test prepares the spies or storage first and then calls open, because the screen starts
 * loading as soon as it is rendered. Results are read from the rows and messages on screen, from
 * the current route and from storage. The spies are set up again before each test and restored
 * after it.
 */
import { act, screen, userEvent } from '@testing-library/react-native';
import { place } from '@/core/testing';
import { apiService } from '@/api/apiService';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { changeIdLists, readIdList } from '@/core/idLists';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { account, renderScreen } from '../testScreen';
import { LocationsScreen } from './LocationsScreen';

/**
 * With empty names the rows take their titles from the country codes, so the tests can look for
 * Sweden, Netherlands and United States.
 */
const locations = [
  place('se-1', 'SE', { name: '', ping: 40 }),
  place('nl-1', 'NL', { name: '', ping: 90 }),
  place('us-1', 'US', { name: '', ping: 160 }),
];

const user = userEvent.setup();
/**
 * The route names se-1 as current, which is why Sweden is the selected row before anything is
 * pressed.
 */
const open = (session = account()) =>
  renderScreen('Locations', LocationsScreen, session, { selectedLocationId: 'se-1' });

beforeEach(() => {
  jest.spyOn(subscriptionCache, 'getLocationsCachedSync').mockReturnValue(locations);
  jest.spyOn(subscriptionCache, 'getLocations').mockResolvedValue(locations);
  // Answers with the same records, so a measuring pass leaves the latencies at 40, 90 and 160 ms
  // and the row labels stay predictable.
  jest.spyOn(apiService, 'pingLocations').mockResolvedValue({ success: true, data: locations });
  jest.spyOn(apiService, 'getAppConfig').mockResolvedValue({ success: false, error: 'offline' });
  jest.spyOn(apiService, 'getGrowthOffers').mockResolvedValue({ success: false, error: 'offline' });
});
afterEach(() => jest.restoreAllMocks());

test('a search, a star and a choice', async () => {
  const { route } = await open();
  expect(screen.getByRole('button', { name: /^Sweden/ })).toBeSelected();
  // The search leaves the Netherlands as the one match. The next getByRole depends on that, since
  // it throws when several star buttons fit.
  await user.type(screen.getByLabelText('Country or city'), 'nether');
  expect(screen.queryByText('Sweden')).toBeNull();
  await user.press(screen.getByRole('button', { name: 'Add to favorites' }));
  // Favorites have no section of their own during a search, so the text must be cleared before the
  // heading can be found.
  await user.press(screen.getByRole('button', { name: 'Clear search' }));
  screen.getByText('FAVORITES');
  expect(await storage.getString(APP_STORAGE_KEYS.favoriteLocationIds)).toBe('["nl-1"]');

  await user.press(
    screen.getByRole('button', { name: 'United States, Latency to the connection point 160 ms' }),
  );
  // A kept choice ends in goBack, and About is the screen that lies beneath this one here.
  expect(route()?.name).toBe('About');
  expect((await storage.getSelectedLocation())?.id).toBe('us-1');
});

test('a star adds to the stored ones, also when those could not be read', async () => {
  await storage.setString(APP_STORAGE_KEYS.favoriteLocationIds, '["us-1"]');
  // Taken before the spy is installed; the replacement would otherwise call itself for the other
  // keys.
  const read = storage.getString;
  const broken = jest.spyOn(storage, 'getString').mockImplementation(async (key) => {
    if (key === APP_STORAGE_KEYS.favoriteLocationIds) throw new Error('disk');
    return read(key);
  });
  await open();
  // Only the read on opening fails. The press below works on storage that answers again, so us-1
  // must survive although the screen knew of no favorites.
  broken.mockRestore();
  expect(screen.queryByText('FAVORITES')).toBeNull();
  await user.press(screen.getAllByRole('button', { name: 'Add to favorites' })[0]!);
  expect(await storage.getString(APP_STORAGE_KEYS.favoriteLocationIds)).toBe('["us-1","se-1"]');
});

test('favourites and the choice stay when a new list names them by other ids, also a star of just then', async () => {
  const { favoriteLocationIds } = APP_STORAGE_KEYS;
  await storage.setString(favoriteLocationIds, '["us-1"]');
  await open();
  await user.press(screen.getAllByRole('button', { name: 'Add to favorites' })[0]!);
  await act(async () => {
    // Not awaited, so the new list is sent out without waiting for the stored ids to be rewritten.
    void changeIdLists(async () => {
      const ids = await readIdList(favoriteLocationIds);
      await storage.setString(favoriteLocationIds, JSON.stringify(ids.map((id) => `${id}-new`)));
    });
    // se-1 becomes se-1-new, which the id in the route no longer matches. The selection has to
    // follow the place it stood for.
    subscriptionCache['emitLocations'](locations.map((each) => ({ ...each, id: `${each.id}-new` })));
  });
  // Two favorites, each drawn once under Favorites and once under Countries, give four buttons.
  expect(screen.getAllByRole('button', { name: 'Remove from favorites' })).toHaveLength(4);
  for (const row of screen.getAllByRole('button', { name: /^Sweden/ })) expect(row).toBeSelected();
});

test('a location that this build can not run says why and changes nothing', async () => {
  const other = { ...place('fr-1', 'FR'), isAvailable: false, unsupportedReason: 'No such protocol.' };
  // Both sources need the extra location: the cached list is shown first and the fetched one then
  // replaces it.
  jest.mocked(subscriptionCache.getLocationsCachedSync).mockReturnValue([...locations, other]);
  jest.mocked(subscriptionCache.getLocations).mockResolvedValue([...locations, other]);
  const { route } = await open();
  await user.press(screen.getByRole('button', { name: 'France, Not available in this version' }));
  screen.getByText(/^This location is unavailable in your current app version/);
  expect(route()?.name).toBe('Locations');
  expect(await storage.getSelectedLocation()).toBeNull();
});

test('a free account learns what opens the other locations', async () => {
  // This account may connect but only to its default place, here Sweden; the other rows and the
  // automatic choice open the sheet.
  const free = account({ status: 'free', isActive: false, canConnect: true });
  const { route } = await open(free);
  await user.press(screen.getByRole('button', { name: /^Netherlands/ }));
  screen.getByText('This location comes with a subscription.');
  await user.press(screen.getByRole('button', { name: 'Close' }));
  await user.press(screen.getByRole('button', { name: /^Automatic/ }));
  screen.getByText('Automatic selection comes with a subscription.');
  await user.press(screen.getByRole('button', { name: 'Close' }));
  expect(route()?.name).toBe('Locations');
  // Three locations are listed, yet one star is offered: locked rows have none.
  expect(screen.getAllByRole('button', { name: 'Add to favorites' })).toHaveLength(1);
  await user.press(screen.getByRole('button', { name: /^Sweden/ }));
  expect(route()?.name).toBe('About');
});

test.each([
  [{ status: 'expired', isActive: false }, 'NO SUBSCRIPTION', 'You need a plan to choose locations.'],
  [
    { status: 'free', isActive: false, canConnect: true, trafficExhausted: true },
    'FREE TRAFFIC IS USED UP',
    'Free traffic is used up. Choose a plan for unlimited access.',
  ],
])('without access the reason stands in the place of the list: %j', async (plan, title, text) => {
  await open(account(plan));
  screen.getByText(title);
  screen.getByText(text);
  // The list isn't rendered at all without access, so no row can be pressed.
  expect(screen.queryByText('Sweden')).toBeNull();
});

test('an empty catalogue that can not be loaded says so', async () => {
  jest.spyOn(subscriptionCache, 'getLocationsCachedSync').mockReturnValue([]);
  jest.spyOn(subscriptionCache, 'getLocations').mockRejectedValue(new Error('disk'));
  await open();
  // Gives the rejected load time to settle and its message time to be drawn.
  await act(async () => undefined);
  screen.getByRole('alert', { name: "Couldn't load locations" });
  // Comes from the footer of the list: the automatic entry still makes a section, so the list
  // itself doesn't count as empty.
  screen.getByText('Server list is temporarily unavailable');
});
