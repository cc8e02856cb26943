import { useLayoutEffect, useState, useSyncExternalStore, type ReactNode } from 'react';
import { sessionServices } from './services';
import { createSession } from './session';
import { AuthContext } from './useAuth';

export function AuthProvider({ children }: { children: ReactNode }) {
  const [session] = useState(() => createSession(sessionServices));
  const value = useSyncExternalStore(session.store.subscribe, session.getValue, session.getValue);
  // Not after the paint: every first screen waits for the stored session.
  useLayoutEffect(() => session.start(), [session]);
  return <AuthContext.Provider value={value}>{children}</AuthContext.Provider>;
}
