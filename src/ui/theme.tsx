import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { createContext, use, useCallback, useEffect, useMemo, useRef, useState, type ReactNode } from 'react';
import { storage } from '@/core/storage';
import { appearance } from '@/platform/appearance';
import { deviceInfo } from '@/platform/deviceInfo';
import { DirectionRoot } from '@/platform/layoutDirection';
import { DarkTheme, LightTheme, type Theme } from './palette';

export { BrandColors, DarkTheme, LightTheme, type Theme } from './palette';
export {
  Animations,
  BorderRadius,
  CommonStyles,
  createShadows,
  Fonts,
  Spacing,
  Typography,
} from './commonStyles';

export type ThemePreference = 'system' | 'light' | 'dark';
type ThemeType = 'light' | 'dark';

export interface ThemeContextValue {
  theme: Theme;
  themePreference: ThemePreference;
  themeType: ThemeType;
  isDark: boolean;
  toggleTheme: () => void;
  setThemePreference: (preference: ThemePreference) => void;
  setTheme: (preference: ThemePreference) => void;
}

/** The home-screen widget reads the same entry. */
const PREFERENCE_KEY = APP_STORAGE_KEYS.theme;

const ThemeContext = createContext<ThemeContextValue | null>(null);

/** The whole palette. Screens draw with `useRedesignTokens`, which names the colours by their use. */
export function useTheme(): ThemeContextValue {
  const value = use(ThemeContext);
  if (!value) throw new Error('useTheme must be used within a ThemeProvider');
  return value;
}

export function ThemeProvider({ children }: { children: ReactNode }) {
  const [themePreference, setPreference] = useState<ThemePreference>('system');
  const [themeType, setType] = useState<ThemeType>(() => resolve('system'));
  // The preference in force, before the next render too; null until one was read or chosen.
  const current = useRef<ThemePreference | null>(null);

  const apply = useCallback((preference: ThemePreference) => {
    current.current = preference;
    appearance.setColorScheme(preference === 'system' && !deviceInfo.isTV ? null : resolve(preference));
    setPreference(preference);
    setType(resolve(preference));
  }, []);

  useEffect(() => {
    let mounted = true;
    storage
      .getString(PREFERENCE_KEY)
      .catch(() => null)
      .then((stored) => {
        // A theme chosen in the meantime is newer than the stored one.
        if (mounted && current.current === null) apply(asPreference(stored));
      });
    const unsubscribe = appearance.subscribeColorScheme(() => {
      if ((current.current ?? 'system') === 'system') setType(resolve('system'));
    });
    return () => {
      mounted = false;
      unsubscribe();
    };
  }, [apply]);

  const setThemePreference = useCallback(
    (preference: ThemePreference) => {
      apply(preference);
      // Unsaved, the choice still holds until the application ends.
      storage.setString(PREFERENCE_KEY, preference).catch(() => undefined);
    },
    [apply],
  );

  const value = useMemo<ThemeContextValue>(() => {
    const isDark = themeType === 'dark';
    return {
      theme: isDark ? DarkTheme : LightTheme,
      themePreference,
      themeType,
      isDark,
      toggleTheme: () => setThemePreference(isDark ? 'light' : 'dark'),
      setThemePreference,
      setTheme: setThemePreference,
    };
  }, [themePreference, themeType, setThemePreference]);

  return (
    <ThemeContext value={value}>
      <DirectionRoot>{children}</DirectionRoot>
    </ThemeContext>
  );
}

function resolve(preference: ThemePreference): ThemeType {
  // A bright picture as large as a TV's dazzles in a living room.
  if (deviceInfo.isTV) return 'dark';
  if (preference !== 'system') return preference;
  return appearance.colorScheme() === 'light' ? 'light' : 'dark';
}

function asPreference(stored: string | null): ThemePreference {
  return stored === 'light' || stored === 'dark' ? stored : 'system';
}
