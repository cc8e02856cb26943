/*
 * Opens the application's navigator for tests over a session that runs on test services but keeps
 * the real API service. The session's store feeds the authentication context, so a change of
 * session state renders the navigator again, as it does in the application.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { act, render } from '@testing-library/react-native';
import { useSyncExternalStore, type ReactNode } from 'react';
import { apiService } from '@/api/apiService';
import { AppNavigator } from '@/app/AppNavigator';
import { navigateRoot, rootNavigationRef } from '@/app/navigation';
import type { RouteName, RouteParams } from '@/app/routes';
import { queryClient } from '@/core/queryClient';
import { storage } from '@/core/storage';
import { ThemeProvider } from '@/ui/theme';
import type { Session } from '../session';
import { testSession } from '../testSession';
import type { SessionState } from '../types';
import { AuthContext } from '../useAuth';

/**
 * Ends the two loading flags, which would otherwise have to be cleared by a start of the session.
 */
const SIGNED_OUT = { authHydrating: false, initialSubscriptionSyncPending: false };

/** The real navigator over a real session, which asks the backend of the test. */
export async function openApplication(state: Partial<SessionState> = {}) {
  // Storage and query cache outlive a test, so both are emptied before the session is made.
  await storage.clearAll();
  queryClient.clear();
  const { session, services } = testSession({ api: apiService });
  session.set({ ...SIGNED_OUT, ...state });
  render(
    <QueryClientProvider client={queryClient}>
      <ThemeProvider>
        <SessionOf session={session}>
          <AppNavigator onReady={() => undefined} />
        </SessionOf>
      </ThemeProvider>
    </QueryClientProvider>,
  );
  // Lets effects and promises that the first render set off finish before the test looks at the
  // screen.
  await act(async () => undefined);
  return {
    session,
    services,
    open: <N extends RouteName>(name: N, params?: RouteParams[N]) =>
      act(async () => navigateRoot(name, params)),
    // Undefined as long as the navigator has no root state.
    routes: () => rootNavigationRef.getRootState()?.routes.map(({ name }) => name),
  };
}

function SessionOf({ session, children }: { session: Session; children: ReactNode }) {
  // Each change in the store gives the context a fresh value; getValue has to return the same
  // object between changes, or React would render without end.
  const value = useSyncExternalStore(session.store.subscribe, session.getValue);
  return <AuthContext.Provider value={value}>{children}</AuthContext.Provider>;
}
