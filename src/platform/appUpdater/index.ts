import { NativeModules } from 'react-native';
import type { AppUpdaterModule } from './types';

export * from './types';

/** Absent in builds that a store keeps up to date. */
export const AppUpdaterNativeModule: AppUpdaterModule | undefined =
  NativeModules.AppUpdaterModule ?? undefined;
