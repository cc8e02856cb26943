/*
 * Sets up the providers that the kit's components rely on and lays out the sample sections on one
 * scrolling page. Gallery mounts the providers and the alert host, and Page sits inside them
 * because it reads the theme. Page hands its content to Overlays as a function and gets back the
 * buttons that open things above the page.
 */
import { useEffect, useState } from 'react';
import { LanguageProvider } from '@/i18n/LanguageProvider';
import { AlertHost } from '@/platform/alerts';
import { bootSplash } from '@/platform/bootSplash';
import { RefreshControl } from '@/platform/refreshControl';
import { SafeAreaProvider } from '@/platform/safeArea';
import { CRButton } from '../CRButton';
import { CRPageHeader } from '../CRPageHeader';
import { CRScreen } from '../CRScreen';
import { CRTopBar } from '../CRTopBar';
import { installTextScalingLimits } from '../textScaling';
import { ThemeProvider, useTheme } from '../theme';
import { Controls } from './Controls';
import { Inputs } from './Inputs';
import { Surfaces } from './Surfaces';
import { Overlays } from './Overlays';

// Runs when the module is loaded, so the limits are in place before any text here is rendered.
installTextScalingLimits();

/**
 * Every component of the kit on one page, in development builds of the browser version: `?gallery`, with
 * `theme=dark`, `rtl=1`, `scale=1.6` for the device's settings and `open=sheet` for a surface above the page.
 */
export function Gallery() {
  // The empty dependency list hides the splash once, after the first mount. Nothing waits for the
  // promise, hence `void`.
  useEffect(() => {
    void bootSplash.hide({ fade: false });
  }, []);
  return (
    <SafeAreaProvider>
      <ThemeProvider>
        <LanguageProvider>
          <Page />
          <AlertHost />
        </LanguageProvider>
      </ThemeProvider>
    </SafeAreaProvider>
  );
}

function Page() {
  const { isDark, toggleTheme } = useTheme();
  const [refreshing, setRefreshing] = useState(false);
  const refresh = () => {
    setRefreshing(true);
    // There is nothing to load: the spinner is simply shown for 1.5 seconds.
    setTimeout(() => setRefreshing(false), 1500);
  };
  return (
    <Overlays>
      {(openers) => (
        <CRScreen refreshControl={<RefreshControl refreshing={refreshing} onRefresh={refresh} />}>
          <CRTopBar title="Component kit" onBack={() => window.history.back()} />
          <CRPageHeader
            eyebrow="Corvath VPN"
            title="Everything that screens are made of"
            subtitle="Pull down to refresh."
            right={<CRButton size="md" kind="soft" title={isDark ? 'Light' : 'Dark'} onPress={toggleTheme} />}
          />
          {openers}
          <Surfaces />
          <Controls />
          <Inputs />
        </CRScreen>
      )}
    </Overlays>
  );
}
