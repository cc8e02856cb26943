import { getLocationTitle } from '@/servers/countries';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { parseRecord, withoutAbsent } from '@/tools/jsonRecord';
import type { Location } from '@/core/records';
import { createSerialChain } from '@/tools/serialChain';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { automaticLocation } from '@/core/storedChoices';
import { withTimeout } from '@/tools/withTimeout';
import { i18n } from '@/i18n/i18n';
import { inTime } from '@/platform/appState/inTime';
import { appearance } from '@/platform/appearance';
import { WidgetBridgeNativeModule, type WidgetLocation, type WidgetSnapshot } from '@/platform/widgetBridge';
import { openToAccount, storedLocations } from './locations';
import { resolveAuthoritativeSessionStartedAt } from './sessionClock';
import { ignoreFailure } from './steps';
import type { VPNSnapshot } from './types';
import { vpnMachine } from './vpnMachine';

const MAX_LOCATIONS = 5;
const UPDATE_LIMIT_MS = 5000;
const PUSH_DELAY_MS = 250;

/** One update after another, or a repeated one would bring back what a later one has changed. */
const inOrder = createSerialChain();

/** Hands the home-screen widget what has changed; it keeps the fields that are left out. Never fails. */
export async function syncWidgetSnapshot(snapshot: WidgetSnapshot): Promise<void> {
  const { widgetLocations, language = resolveWidgetLanguage() } = snapshot;
  const update = withoutAbsent<WidgetSnapshot>({
    ...snapshot,
    language,
    widgetLocations: widgetLocations?.map(({ id, label, countryCode }) => ({ id, label, countryCode })),
  });
  const send = async () => WidgetBridgeNativeModule?.updateWidget?.(update);
  await inOrder(() => withTimeout(send().catch(send), UPDATE_LIMIT_MS, () => undefined)).catch(() => {
    // The widget keeps its last picture.
  });
}

/** The widget speaks two languages: the first of them that the interface would fall back to. */
export function resolveWidgetLanguage(languages: readonly string[] = i18n.languages): 'ru' | 'en' {
  for (const tag of languages) {
    const language = tag.split('-', 1)[0];
    if (language === 'ru' || language === 'en') return language;
  }
  return 'en';
}

/** The selected location and the fastest others. */
export function buildWidgetLocations(
  locations: readonly Location[],
  selectedId: string | null,
): WidgetLocation[] {
  const pingOf = ({ ping }: Location) => ping ?? Number.MAX_VALUE;
  const fastest = locations
    .filter(({ isAvailable }) => isAvailable !== false)
    .sort((a, b) => pingOf(a) - pingOf(b));
  const selected = fastest.filter(({ id }) => id === selectedId);
  const others = fastest.filter(({ id }) => id !== selectedId);
  return [...selected, ...others].slice(0, MAX_LOCATIONS).map((location) => ({
    id: location.id,
    label: getLocationTitle(location),
    countryCode: location.countryCode?.toLowerCase() || 'nl',
  }));
}

/** The locations that the account may use; waits for the network only where none are stored. */
export async function offeredLocations(): Promise<Location[]> {
  try {
    const stored = await storedLocations();
    return await openToAccount(stored.length > 0 ? stored : await subscriptionCache.getLocations(false));
  } catch {
    return [];
  }
}

/** Keeps the widget in step with the connection and the interface language; the result ends that. */
export function installWidgetSnapshotSync(): () => void {
  let callOff = () => {};
  let seen = '';
  let pushedKey: string | null = null;
  let newest = 0;

  async function push(): Promise<void> {
    const snapshot = vpnMachine.getSnapshot();
    // While a tunnel comes up or goes down, the widget keeps its last picture.
    if (!snapshot.isTunnelKnown || !['connected', 'idle', 'error'].includes(snapshot.state)) return;
    newest += 1;
    const mine = newest;
    // A keychain that can't be read doesn't mean that nobody is signed in.
    const isSignedIn = (await storage.getAuthToken().catch(() => 'unreadable')) !== null;
    const shown = await readShown(snapshot, isSignedIn);
    const language = resolveWidgetLanguage();
    const key = [shown.isConnected, shown.locationId ?? '', shown.sessionStartedAt ?? '', language].join('|');
    if (mine !== newest || key === pushedKey) return;
    const hasLocations = (await storedLocations()).length > 0;
    if (mine !== newest) return;
    // The service may take minutes to name some, and the widget must not call a tunnel up for so long that is gone.
    if (!hasLocations) {
      pushedKey = null;
      void syncWidgetSnapshot({ ...shown, widgetLocations: [] });
    }

    const [locations, streakDays, theme] = await Promise.all([
      offeredLocations(),
      isSignedIn ? readStreakDays() : 0,
      readTheme(),
    ]);
    if (mine !== newest) return;
    pushedKey = key;
    await syncWidgetSnapshot({
      ...shown,
      streakDays,
      ...theme,
      widgetLocations: buildWidgetLocations(locations, shown.locationId),
      language,
    });
  }

  const schedule = () => {
    callOff();
    callOff = inTime(PUSH_DELAY_MS, () => ignoreFailure(push()));
  };
  const unsubscribe = vpnMachine.subscribe(({ state, context, isTunnelKnown }) => {
    // The machine also tells of every second and every byte.
    const shown = [isTunnelKnown, state, context.location?.id, context.connectedAt?.getTime()].join('|');
    if (shown === seen) return;
    seen = shown;
    schedule();
  });
  i18n.on('languageChanged', schedule);
  // A new list may know the servers by other ids, and the widget would ask for one that is gone.
  const unsubscribeList = subscriptionCache.subscribeLocations(() => {
    pushedKey = null;
    schedule();
  });
  return () => {
    callOff();
    newest += 1;
    unsubscribe();
    unsubscribeList();
    i18n.off('languageChanged', schedule);
  };
}

async function readShown({ state, context }: VPNSnapshot, isSignedIn: boolean) {
  const isConnected = state === 'connected';
  const [isAutomatic, selected, sessionStartedAt] = await Promise.all([
    automaticLocation.readOrDefault(),
    storage.getSelectedLocation().catch(() => null),
    isConnected ? resolveAuthoritativeSessionStartedAt(context.connectedAt) : null,
  ]);
  if (isAutomatic) {
    return { isConnected, sessionStartedAt, locationId: 'auto', locationLabel: i18n.t('common.auto') };
  }
  // Without a tunnel, the widget names the place of the next one. The last one's place doesn't outlive a sign-out.
  const lastUsed = isSignedIn ? context.location : null;
  const location = isConnected ? (context.location ?? selected) : (selected ?? lastUsed);
  return {
    isConnected,
    sessionStartedAt,
    locationId: location?.id ?? null,
    locationLabel: location && getLocationTitle(location),
  };
}

async function readStreakDays(): Promise<number | undefined> {
  const streak = parseRecord(await storage.getString(APP_STORAGE_KEYS.streak).catch(() => null));
  return typeof streak?.current === 'number' ? streak.current : undefined;
}

async function readTheme(): Promise<Pick<WidgetSnapshot, 'themePreference' | 'themeResolved'>> {
  const stored = await storage.getString(APP_STORAGE_KEYS.theme).catch(() => null);
  if (stored === 'light' || stored === 'dark') return { themePreference: stored, themeResolved: stored };
  return {
    themePreference: 'system',
    themeResolved: appearance.colorScheme() === 'light' ? 'light' : 'dark',
  };
}
