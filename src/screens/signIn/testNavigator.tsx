import { QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { useSyncExternalStore, type ReactNode } from 'react';
import { apiService } from '@/api/apiService';
import { AppNavigator } from '@/app/AppNavigator';
import { navigateRoot, rootNavigationRef } from '@/navigation/navigate';
import type { RouteName, RouteParams } from '@/navigation/routes';
import { queryClient } from '@/queries/queryClient';
import { readAwaitedSignIn } from '@/core/awaitedSignIn';
import { storage } from '@/core/storage';
import { ThemeProvider } from '@/ui/theme';
import type { Session } from '@/session/session';
import { testSession } from '@/session/testSession';
import type { SessionState } from '@/session/types';
import { AuthContext } from '@/session/useAuth';

const opened: Session[] = [];

afterEach(() => {
  for (const session of opened.splice(0)) session.cancelMeRefresh();
  // What a sign-in still has to ask would come when the backend of the test is closed.
  storage.invalidateSession();
  queryClient.clear();
});

const SIGNED_OUT = { authHydrating: false, initialSubscriptionSyncPending: false };

/** The real navigator over a real session, which asks the backend of the test. */
export async function openApplication(state: Partial<SessionState> = {}) {
  await storage.clearAll();
  queryClient.clear();
  const { session, services } = testSession({ api: apiService });
  opened.push(session);
  session.set({ ...SIGNED_OUT, ...state });
  const show = async () => {
    render(
      <QueryClientProvider client={queryClient}>
        <ThemeProvider>
          <SessionOf session={session}>
            <AppNavigator onReady={() => undefined} />
          </SessionOf>
        </ThemeProvider>
      </QueryClientProvider>,
    );
    await act(async () => undefined);
  };
  await show();
  return {
    session,
    services,
    /** The interface of a new process, which knows what the device has kept. */
    async restart() {
      screen.unmount();
      session.set({ awaitedSignIn: await readAwaitedSignIn() });
      await show();
    },
    open: <N extends RouteName>(name: N, params?: RouteParams[N]) =>
      act(async () => navigateRoot(name, params)),
    routes: () => rootNavigationRef.getRootState()?.routes.map(({ name }) => name),
  };
}

function SessionOf({ session, children }: { session: Session; children: ReactNode }) {
  const value = useSyncExternalStore(session.store.subscribe, session.getValue);
  return <AuthContext.Provider value={value}>{children}</AuthContext.Provider>;
}

/** Components that appear after a touch ask the device about animations; this waits for the answer. */
export const press = (name: string | RegExp) =>
  act(async () => fireEvent.press(screen.getByRole('button', { name })));

export const typeInto = (label: string, text: string) =>
  act(async () => fireEvent.changeText(screen.getByLabelText(label), text));
