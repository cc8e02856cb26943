import { useEffect, useEffectEvent, useState } from 'react';
import { appState } from '@/platform/appState';
import { useAuth } from '@/session/useAuth';
import { TvAccount, useLogUpload } from './TvAccount';
import { TvHome } from './TvHome';
import { TvLocations } from './TvLocations';
import { TvLogout } from './TvLogout';
import { useBackKey } from './useBackKey';
import { useTvLocations } from './useTvLocations';
import { useTvSession } from './useTvSession';

export type TvPanelName = 'home' | 'locations' | 'account' | 'logout';

/** Where the back key leads; from the first panel it leaves the application. */
const BACK: Readonly<Record<TvPanelName, TvPanelName | null>> = {
  home: null,
  locations: 'home',
  account: 'home',
  logout: 'account',
};

/** A signed-in TV: the connection, its location and the account, one panel at a time. */
export function TvSession() {
  const [panel, setPanel] = useState<TvPanelName>('home');
  const session = useTvSession();
  const open = (next: TvPanelName) => {
    session.forgetError();
    setPanel(next);
  };
  const locations = useTvLocations(panel === 'locations', session.access);
  const logs = useLogUpload();
  useFreshSubscription();
  const back = () => {
    const target = BACK[panel];
    if (target && !session.busy) open(target);
    return target !== null || session.busy;
  };
  useBackKey(back);

  switch (panel) {
    case 'home':
      return <TvHome session={session} locations={locations.list} open={open} />;
    case 'locations':
      return (
        <TvLocations session={session} locations={locations} onBack={back} onChosen={() => open('home')} />
      );
    case 'account':
      return <TvAccount session={session} logs={logs} onBack={back} onLogout={() => open('logout')} />;
    case 'logout':
      return <TvLogout session={session} onCancel={back} />;
  }
}

const REFRESH_EVERY_MS = 60_000;

/** A TV stays on for hours, while its plan is renewed on the phone. */
function useFreshSubscription(): void {
  const { refreshSubscription } = useAuth();
  const refresh = useEffectEvent(() => {
    if (appState.current() === 'active') refreshSubscription().catch(() => undefined);
  });
  useEffect(() => {
    // The answer to a pairing doesn't say whose subscription it is.
    refresh();
    const timer = setInterval(() => refresh(), REFRESH_EVERY_MS);
    const unsubscribe = appState.subscribe(() => refresh());
    return () => {
      clearInterval(timer);
      unsubscribe();
    };
  }, []);
}
