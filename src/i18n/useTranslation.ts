import { useSyncExternalStore } from 'react';
import { i18n } from './i18n';
import { isRTL } from './languages';

export type Translate = typeof i18n.t;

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
  const { language } = i18n;
  return { t: (key, params) => typeset(i18n.t(key, params), language), language };
}

/** Keeps a currency sign or a dividing dot from beginning a line, and points arrows where reading goes on. */
function typeset(text: string, language: string): string {
  const whole = text.replace(/ (?=₽|· )/g, '\u00a0');
  // English texts stand in for missing ones, and are read from left to right all the same.
  return isRTL(language) && ARABIC_LETTER.test(whole) ? whole.replaceAll('→', '←') : whole;
}

const ARABIC_LETTER = /[\u0620-\u06d3]/;

function subscribe(listener: () => void) {
  i18n.on('languageChanged', listener);
  return () => i18n.off('languageChanged', listener);
}
