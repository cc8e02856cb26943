import { CommonActions, type NavigationState } from '@react-navigation/native';
import { navigateMainTab, navigateRoot, rootNavigationRef } from '@/navigation/navigate';
import type { RouteName, TabName } from '@/navigation/routes';
import { storage } from '@/core/storage';
import { delay } from '@/tools/withTimeout';

const STEP_MS = 220;
const SLOT_CHECK_MS = 12_000;

/**
 * Leaves the sign-in screens for the first screen of the present stack: the tabs, or `DeviceLimit` while the
 * account's device slots are checked. Otherwise a sign-in screen that both stacks have would stay open, with nothing
 * to go back to.
 */
export function resetToMain(): void {
  const state = mountedStack();
  const start = (['Main', 'DeviceLimit'] as const).find((name) => state?.routeNames.includes(name));
  if (!start || (state?.routes.length === 1 && state.routes[0]?.name === start)) return;
  rootNavigationRef.dispatch(CommonActions.reset({ index: 0, routes: [{ name: start }] }));
}

/** Waits for the tabs, so that the plans have something to go back to. */
export async function openPlansAboveMain(): Promise<void> {
  if (await seesMain()) navigateRoot('Plans');
}

/** Screens on the way to a gift or a plan. A payment's own page isn't opened anew: the payment may be over. */
const KEPT: readonly string[] = [
  'Plans',
  'Checkout',
  'GiftCenter',
  'GiftCheckout',
  'GiftRedeem',
] satisfies RouteName[];

/**
 * Remembers the screen below the top one of the stack. The check of the device's slot closes it while the account is
 * being saved, and the user would find themselves on the home tab instead.
 */
export function rememberPlace({ routes, index }: NavigationState) {
  const place = routes[index - 1];
  const account = readAccountId();
  return {
    /** For the next start, should the application end meanwhile. */
    kept: place && KEPT.includes(place.name) ? { name: place.name, params: place.params } : undefined,
    async comeBack(): Promise<void> {
      if (!place || !mountedStack() || !(await seesMain())) return;
      // The sign-in may have led to another account, which has no part in what was open here.
      const owner = await account;
      if (!owner || owner !== (await readAccountId())) return;
      const now = mountedStack()!.routes;
      // It is still there, or the user has gone on to something else.
      if (now.length > 1 || now[0]!.key === place.key) return;
      if (place.name !== 'Main') return navigateRoot(place.name as RouteName, place.params);
      const tab = place.state?.routes[place.state.index ?? 0]?.name;
      if (tab) navigateMainTab(tab as TabName);
    },
  };
}

const readAccountId = () => storage.getAccountId().catch(() => null);

/** Waits until the slot was checked; false when that takes too long or another session began. */
async function seesMain(): Promise<boolean> {
  const isSameSession = storage.sameSession();
  let waited = 0;
  do {
    await delay(STEP_MS);
    waited += STEP_MS;
  } while (!hasMain() && waited < SLOT_CHECK_MS);
  return hasMain() && isSameSession();
}

function hasMain(): boolean {
  return mountedStack()?.routeNames.includes('Main') ?? false;
}

function mountedStack() {
  return rootNavigationRef.isReady() ? rootNavigationRef.getRootState() : undefined;
}
