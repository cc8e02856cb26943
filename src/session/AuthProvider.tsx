import { useLayoutEffect, useReducer, useSyncExternalStore, type ReactNode } from 'react';
import { startOngoing } from '@/tools/ongoing';
import { sessionServices } from './services';
import { createSession } from './session';
import { AuthContext } from './useAuth';

/** One for the process, whose windows come and go: a sign-in goes on without its window, and shows in the next one. */
const session = createSession(sessionServices);

export function AuthProvider({ children }: { children: ReactNode }) {
  // Until the session has started for this window, it shows what it did in the former one.
  const [isStarted, noteStart] = useReducer(() => true, false);
  const value = useSyncExternalStore(session.store.subscribe, session.getValue, session.getValue);
  // Not after the paint: every first screen waits for the stored session.
  useLayoutEffect(() => {
    startOngoing(session.start);
    noteStart();
  }, []);
  return isStarted ? <AuthContext.Provider value={value}>{children}</AuthContext.Provider> : null;
}
