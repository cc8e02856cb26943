/*
 * Reads and sets the layout direction through React Native's I18nManager; a missing locale
 * identifier becomes '', and the language tags keep the order of `getLocales`.
 */
import { getLocales } from 'expo-localization';
import { I18nManager } from 'react-native';
import type { LayoutDirection } from './types';

export const layoutDirection: LayoutDirection = {
  isRTL: () => I18nManager.isRTL,
  allowRTL: (on) => I18nManager.allowRTL(on),
  forceRTL: (on) => I18nManager.forceRTL(on),
  localeIdentifier: () => I18nManager.getConstants().localeIdentifier ?? '',
  locales: () => getLocales().map((locale) => locale.languageTag),
};
