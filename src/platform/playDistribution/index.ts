/*
 * Looks the native module up once, at loading; a build without it gets undefined, never null.
 */
import { NativeModules } from 'react-native';
import type { PlayDistributionModule } from './types';

export type { PlayDistributionModule } from './types';

export const PlayDistributionNativeModule: PlayDistributionModule | undefined =
  NativeModules.CorvathPlayDistribution ?? undefined;
