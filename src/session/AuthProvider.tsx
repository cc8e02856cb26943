import { createContext, useContext, useEffect, useState, useSyncExternalStore, type ReactNode } from 'react';
import { sessionServices } from './services';
import { createSession } from './session';
import type { AuthContextValue } from './types';

/** Exported so that a screen can be drawn in a test with a session of the test's own. */
export const AuthContext = createContext<AuthContextValue | null>(null);

export function AuthProvider({ children }: { children: ReactNode }) {
  const [session] = useState(() => createSession(sessionServices));
  const value = useSyncExternalStore(session.store.subscribe, session.getValue, session.getValue);
  useEffect(() => session.start(), [session]);
  return <AuthContext.Provider value={value}>{children}</AuthContext.Provider>;
}

export function useAuth(): AuthContextValue {
  const value = useContext(AuthContext);
  if (!value) throw new Error('useAuth must be used within an AuthProvider');
  return value;
}
