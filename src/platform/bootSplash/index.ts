import * as SplashScreen from 'expo-splash-screen';

/** The picture that the system shows until the application has drawn itself. */
export const bootSplash = {
  /** Without this it goes as soon as there is any view, drawn or not. */
  keep(): void {
    void SplashScreen.preventAutoHideAsync().catch(() => undefined);
  },
  async hide({ fade }: { fade: boolean }): Promise<void> {
    SplashScreen.setOptions({ fade, duration: 220 });
    await SplashScreen.hideAsync();
  },
};
