/*
 * Assembles the root of the application: the providers from the outside in, then the gates, the
 * session and the content. Loading the module already acts: the wiring is imported ahead of
 * everything else, and the text limits and diagnostics are installed before anything is rendered.
 */
import './wiring';
import '@/i18n/i18n';
import { PersistQueryClientProvider } from '@tanstack/react-query-persist-client';
import { lazy, Suspense, useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { LanguageProvider } from '@/i18n/LanguageProvider';
import { AlertHost } from '@/platform/alerts';
import { SafeAreaProvider } from '@/platform/safeArea';
import { AuthProvider } from '@/session/AuthProvider';
import { installDiagnostics } from '@/telemetry/diagnostics';
import { installTextScalingLimits } from '@/ui/textScaling';
import { ThemeProvider } from '@/ui/theme';
import { AndroidVpnDisclosure } from './AndroidVpnDisclosure';
import { AppContent } from './AppContent';
import { BootSplashGate } from './BootSplashGate';
import { ErrorBoundary } from './ErrorBoundary';
import { expectLaunchLink } from './launchLink';
import { expectLaunchMessage } from '@/messaging/incomingPushes';
import { PrivacyDisclosureGate } from './PrivacyDisclosureGate';
import { queryCachePersistence } from '@/queries/persistence';
import { queryClient } from '@/queries/queryClient';

installTextScalingLimits();
installDiagnostics();

/** The component kit on one page, for developers: `?gallery` in the address. */
const Gallery =
  __DEV__ && /[?&]gallery\b/.test(globalThis.location?.search ?? '')
    ? lazy(async () => ({ default: (await import('@/ui/gallery/Gallery')).Gallery }))
    : null;

/**
 * Gallery is settled when the module loads, so a running application never changes from one branch
 * to the other. The gallery is mounted without the providers that Application sets up.
 */
export function App() {
  return Gallery ? (
    <Suspense>
      <Gallery />
    </Suspense>
  ) : (
    <Application />
  );
}

function Application() {
  // React runs the effects of children before those of their parent, so whatever was mounted in
  // the first pass has run its own effects before these two calls.
  useEffect(() => {
    expectLaunchLink();
    expectLaunchMessage();
  }, []);
  // The order of nesting matters. BootSplashGate stands outside the privacy gate, so the start
  // picture goes away even while the notice is on view. AuthProvider is mounted only when that
  // gate calls its function. AlertHost lies beside the error boundary, still within theme and
  // language, so replacing the boundary's children does not remove it.
  return (
    <View style={styles.root}>
      <SafeAreaProvider>
        <PersistQueryClientProvider client={queryClient} persistOptions={queryCachePersistence}>
          <ThemeProvider>
            <LanguageProvider>
              <ErrorBoundary>
                <BootSplashGate />
                <PrivacyDisclosureGate>
                  {(keepHomeVisibleWhileLoading) => (
                    <AuthProvider>
                      <AppContent keepHomeVisibleWhileLoading={keepHomeVisibleWhileLoading} />
                      <AndroidVpnDisclosure />
                    </AuthProvider>
                  )}
                </PrivacyDisclosureGate>
              </ErrorBoundary>
              <AlertHost />
            </LanguageProvider>
          </ThemeProvider>
        </PersistQueryClientProvider>
      </SafeAreaProvider>
    </View>
  );
}

const styles = StyleSheet.create({ root: { flex: 1 } });
