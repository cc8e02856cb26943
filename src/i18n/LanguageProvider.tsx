import { createContext, use, useCallback, useEffect, useMemo, useState, type ReactNode } from 'react';
import { storage } from '@/core/storage';
import { createInteractionHandle } from '@/tools/afterInteractions';
import { changeAppLanguage, detectDeviceLanguage, getI18nLanguage, getI18nLocaleTag } from './i18n';
import {
  isAppLanguage,
  LANGUAGE_STORAGE_KEY,
  localeTagForLanguage,
  SUPPORTED_LANGUAGES,
  type AppLanguage,
  type LanguageOption,
} from './languages';
import { areTablesAtHand } from './locales/tables';

export interface LanguageContextValue {
  language: string;
  localeTag: string;
  supportedLanguages: readonly LanguageOption[];
  /** The stored choice has been restored, or couldn't be. */
  languageReady: boolean;
  /** True when the writing direction changed, which takes a restart. Fails when the choice can't be stored. */
  setLanguage: (code: string) => Promise<boolean>;
}

const LanguageContext = createContext<LanguageContextValue | null>(null);

export function useLanguage(): LanguageContextValue {
  const value = use(LanguageContext);
  if (!value) throw new Error('useLanguage must be used within LanguageProvider');
  return value;
}

export function LanguageProvider({ children }: { children: ReactNode }) {
  const [language, setCurrent] = useState<string>(getI18nLanguage);
  const [languageReady, setReady] = useState(false);

  useEffect(() => {
    let mounted = true;
    const apply = async (code: AppLanguage) => {
      if (!mounted) return;
      await changeAppLanguage(code);
      if (mounted) setCurrent(getI18nLanguage());
    };
    const restore = async () => {
      try {
        await apply(await storedLanguage());
      } catch {
        await apply(detectDeviceLanguage());
      } finally {
        if (mounted) setReady(true);
      }
    };
    // Where not even the device's language can be set, the start language stays.
    restore().catch(() => undefined);
    return () => {
      mounted = false;
    };
  }, []);

  // The start picture stays until the first screen is in the right language.
  useEffect(() => (languageReady ? undefined : createInteractionHandle()), [languageReady]);

  const setLanguage = useCallback(async (code: string) => {
    const restartNeeded = await changeAppLanguage(code);
    // A later choice has overtaken this one.
    if (getI18nLanguage() !== code) return false;
    await storage.setString(LANGUAGE_STORAGE_KEY, code);
    setCurrent(code);
    return restartNeeded;
  }, []);

  const value = useMemo<LanguageContextValue>(
    () => ({
      language,
      localeTag: languageReady ? getI18nLocaleTag() : localeTagForLanguage(language),
      supportedLanguages: SUPPORTED_LANGUAGES,
      languageReady,
      setLanguage,
    }),
    [language, languageReady, setLanguage],
  );
  // A browser fetches the texts first, and the start picture may be gone before they arrive.
  const canDraw = areTablesAtHand || languageReady;
  return <LanguageContext value={value}>{canDraw ? children : null}</LanguageContext>;
}

async function storedLanguage(): Promise<AppLanguage> {
  const stored = await storage.getString(LANGUAGE_STORAGE_KEY);
  if (stored === 'uk') {
    // Ukrainian was offered once; its users read Russian now.
    await storage.setString(LANGUAGE_STORAGE_KEY, 'ru');
    return 'ru';
  }
  return isAppLanguage(stored) ? stored : detectDeviceLanguage();
}
