import { createContext, useContext } from 'react';
import type { AuthContextValue } from './types';

/** Filled by `AuthProvider`, or by a test that draws a screen with a session of its own. */
export const AuthContext = createContext<AuthContextValue | null>(null);

export function useAuth(): AuthContextValue {
  const value = useContext(AuthContext);
  if (!value) throw new Error('useAuth must be used within an AuthProvider');
  return value;
}
