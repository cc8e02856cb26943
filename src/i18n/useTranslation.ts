import { useSyncExternalStore } from 'react';
import { i18n } from './i18n';

/** `count` chooses the plural form; `defaultValue` stands in for a key without a text. */
export type TextParams = Record<string, unknown> & { count?: number; defaultValue?: string };

export type Translate = (key: string, params?: TextParams) => string;

interface Translation {
  /** The same function until the language changes, so effects may depend on it. */
  t: Translate;
  language: string;
}

export function useTranslation(): Translation {
  return useSyncExternalStore(subscribe, getTranslation, getTranslation);
}

let translation = createTranslation();

function getTranslation(): Translation {
  if (translation.language !== i18n.language) translation = createTranslation();
  return translation;
}

function createTranslation(): Translation {
  return { t: (key, params) => i18n.t(key, params), language: i18n.language };
}

function subscribe(listener: () => void) {
  i18n.on('languageChanged', listener);
  return () => i18n.off('languageChanged', listener);
}
