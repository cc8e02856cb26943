/*
 * Looks up the native background module, and gives undefined where none is registered.
 */
import { NativeModules } from 'react-native';
import type { BackgroundSyncModule } from './types';

export type { BackgroundSyncModule } from './types';

export const BackgroundSyncNativeModule: BackgroundSyncModule | undefined =
  NativeModules.BackgroundSyncModule ?? undefined;
