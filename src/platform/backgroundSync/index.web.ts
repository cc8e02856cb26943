/*
 * Puts the simulated background module in the place of the native one.
 */
import { simulatedBackground } from '../simulated/background';
import type { BackgroundSyncModule } from './types';

export type { BackgroundSyncModule } from './types';

export const BackgroundSyncNativeModule: BackgroundSyncModule | undefined = simulatedBackground.module;
