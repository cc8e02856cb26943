import type { SubscriptionAccess } from '@/core/records';
import type { TextKey } from '@/i18n/textKey';

export interface TvSessionFacts {
  access: Pick<SubscriptionAccess, 'hasAccess' | 'isFreeTier' | 'isTrial'>;
  /** By what the device knows, nothing can connect before the plan is renewed. */
  isToRenew: boolean;
  /** Nothing is stored about the account, and its first reading is still on its way. */
  isSyncPending: boolean;
  isOnline: boolean;
  hasDeviceLimit: boolean;
  /** Whether the tunnel has been asked; until then nothing is claimed about it. */
  isKnown: boolean;
  isConnected: boolean;
  /** On the way to a connection, also while it waits to try again by itself. */
  isSettingUp: boolean;
  isDisconnecting: boolean;
  /** Why the last attempt, or its tunnel, has ended. */
  failure: TextKey | null;
}

interface TvSessionTexts {
  title: TextKey;
  status: TextKey | null;
  account: TextKey;
  action: TextKey;
  canAct: boolean;
}

/** What the TV's first panel says, and whether its button can do anything. */
export function describeTvSession(facts: TvSessionFacts): TvSessionTexts {
  const { isConnected, isSettingUp, isDisconnecting } = facts;
  const isRunning = isConnected || isSettingUp;
  // Whether the account has access is the service's to say, when the button is pressed.
  const mayConnect = !facts.isSyncPending && !facts.hasDeviceLimit;
  return {
    title: titleOf(facts),
    status: statusOf(facts),
    account: accountOf(facts),
    action: isRunning ? 'tv.disconnect' : 'tv.connect',
    canAct: !isDisconnecting && (isRunning || mayConnect),
  };
}

function titleOf({ isKnown, isConnected, isSettingUp, isDisconnecting }: TvSessionFacts): TextKey {
  if (isDisconnecting) return 'home.disconnecting';
  if (isSettingUp) return 'home.connecting';
  if (isConnected) return 'home.protected';
  return isKnown ? 'home.unprotected' : 'common.wait';
}

function statusOf(facts: TvSessionFacts): TextKey | null {
  const { isToRenew, isSyncPending, isOnline, hasDeviceLimit, failure, isSettingUp } = facts;
  // Without a network nothing else can be mended, or even known.
  if (!isOnline) return 'home.offlineSub';
  if (hasDeviceLimit) return 'tv.slotsFull';
  // The service is being asked anew, or about to be.
  if (isSettingUp) return null;
  return !isSyncPending && isToRenew ? 'tv.renewOnPhone' : failure;
}

function accountOf({ access, isSyncPending }: TvSessionFacts): TextKey {
  if (isSyncPending) return 'common.loading';
  if (access.isFreeTier) return 'tv.free';
  if (access.isTrial) return 'tv.trial';
  return access.hasAccess ? 'tv.active' : 'tv.inactive';
}
