import { describeTvSession, type TvSessionFacts } from './sessionTexts';

const ACCESS = {
  canConnect: true,
  hasAccess: true,
  isFreeTier: false,
  isTrial: false,
  trafficExhausted: false,
};
const NO_ACCESS = { ...ACCESS, canConnect: false, hasAccess: false };
const AT_REST: TvSessionFacts = {
  access: ACCESS,
  isSyncPending: false,
  isOnline: true,
  hasDeviceLimit: false,
  isCheckingSlot: false,
  isKnown: true,
  isConnected: false,
  isSettingUp: false,
  isDisconnecting: false,
  hasError: false,
};

test.each<[Partial<TvSessionFacts>, Partial<ReturnType<typeof describeTvSession>>]>([
  [{}, { title: 'home.unprotected', status: null, account: 'tv.active', action: 'tv.connect', canAct: true }],
  // While the tunnel's state is unknown, a press finds it out.
  [{ isKnown: false }, { title: 'common.wait', canAct: true }],
  [
    { isSyncPending: true, access: NO_ACCESS },
    { status: null, account: 'common.loading', canAct: false },
  ],
  [{ isCheckingSlot: true }, { canAct: false }],
  [
    { hasDeviceLimit: true, access: NO_ACCESS },
    { status: 'tv.slotsFull', canAct: false },
  ],
  [{ access: NO_ACCESS }, { status: 'tv.renewOnPhone', account: 'tv.inactive', canAct: false }],
  // Its month may be over, and the service silent.
  [{ access: { ...NO_ACCESS, isFreeTier: true, trafficExhausted: true } }, { canAct: true }],
  [{ access: { ...ACCESS, isFreeTier: true, isTrial: true } }, { account: 'tv.free' }],
  [{ hasError: true }, { title: 'home.unprotected', status: 'tv.connectFailed', canAct: true }],
  [
    { hasError: true, isSettingUp: true },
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
