/*
 * Checks which texts and button state follow from the facts about account, network and tunnel.
 * Each row lays its facts over a resting state and names the texts that matter for it, so the
 * table mostly shows which fact wins when several hold.
 */
import { describeTvSession, type TvSessionFacts } from './sessionTexts';

const ACCESS = {
  hasAccess: true,
  isFreeTier: false,
  isTrial: false,
};
const NO_ACCESS = { ...ACCESS, hasAccess: false };
/**
 * Rows are spread over this shallowly: one that gives access replaces the whole object, so it has
 * to bring the three flags itself.
 */
const AT_REST: TvSessionFacts = {
  access: ACCESS,
  isToRenew: false,
  isSyncPending: false,
  isOnline: true,
  hasDeviceLimit: false,
  isKnown: true,
  isConnected: false,
  isSettingUp: false,
  isDisconnecting: false,
  failure: null,
};

// Fields that a row leaves out are not compared. Being offline beats setting up for the status but
// not for the title, and setting up hides both an earlier failure and a plan to renew. A free tier
// that is also a trial reads tv.free, since the tier is asked first.
test.each<[Partial<TvSessionFacts>, Partial<ReturnType<typeof describeTvSession>>]>([
  [{}, { title: 'home.unprotected', status: null, account: 'tv.active', action: 'tv.connect', canAct: true }],
  // While the tunnel's state is unknown, a press finds it out.
  [{ isKnown: false }, { title: 'common.wait', canAct: true }],
  [
    { isSyncPending: true, access: NO_ACCESS },
    { status: null, account: 'common.loading', canAct: false },
  ],
  [
    { hasDeviceLimit: true, access: NO_ACCESS },
    { status: 'tv.slotsFull', canAct: false },
  ],
  // It may have been paid for since.
  [
    { access: NO_ACCESS, isToRenew: true },
    { status: 'tv.renewOnPhone', account: 'tv.inactive', canAct: true },
  ],
  [
    { access: NO_ACCESS, isToRenew: true, isSettingUp: true },
    { title: 'home.connecting', status: null },
  ],
  [{ access: { ...ACCESS, isFreeTier: true, isTrial: true } }, { account: 'tv.free' }],
  [{ failure: 'tv.connectFailed' }, { title: 'home.unprotected', status: 'tv.connectFailed', canAct: true }],
  [
    { failure: 'tv.connectFailed', isSettingUp: true },
    { title: 'home.connecting', status: null, action: 'tv.disconnect' },
  ],
  [
    { isOnline: false, isSettingUp: true },
    { title: 'home.connecting', status: 'home.offlineSub' },
  ],
  // Whatever has become of the account, a tunnel can be stopped.
  [
    { isConnected: true, hasDeviceLimit: true, access: NO_ACCESS },
    { title: 'home.protected', action: 'tv.disconnect', canAct: true },
  ],
  [
    { isConnected: true, isDisconnecting: true },
    { title: 'home.disconnecting', canAct: false },
  ],
])('%j', (facts, texts) => expect(describeTvSession({ ...AT_REST, ...facts })).toMatchObject(texts));
