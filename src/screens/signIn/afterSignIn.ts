import { CommonActions } from '@react-navigation/native';
import { navigateRoot, rootNavigationRef } from '@/navigation/navigate';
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
  const isSameSession = storage.sameSession();
  let waited = 0;
  do {
    await delay(STEP_MS);
    waited += STEP_MS;
  } while (!hasMain() && waited < SLOT_CHECK_MS);
  if (hasMain() && isSameSession()) navigateRoot('Plans');
}

function hasMain(): boolean {
  return mountedStack()?.routeNames.includes('Main') ?? false;
}

function mountedStack() {
  return rootNavigationRef.isReady() ? rootNavigationRef.getRootState() : undefined;
}
