import { loadAsync } from 'expo-font';

/** The two faces that a phone doesn't have. Until they are there, or if they never come, the system's stands in. */
export function loadFonts(): void {
  loadAsync({
    'JetBrainsMono-Regular': require('@expo-google-fonts/jetbrains-mono/400Regular/JetBrainsMono_400Regular.ttf'),
    'JetBrainsMono-Bold': require('@expo-google-fonts/jetbrains-mono/700Bold/JetBrainsMono_700Bold.ttf'),
  }).catch(() => undefined);
}
