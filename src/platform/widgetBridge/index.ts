/*
 * Exposes the native widget module, or undefined where the application has none, so callers must
 * check first.
 */
import { NativeModules } from 'react-native';
import type { WidgetBridgeModule } from './types';

export type { WidgetBridgeModule, WidgetLocation, WidgetSnapshot } from './types';

export const WidgetBridgeNativeModule: WidgetBridgeModule | undefined =
  NativeModules.WidgetBridgeModule ?? undefined;
