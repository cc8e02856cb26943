/*
 * Gives the browser no store module, so callers must cope with `undefined`.
 */
import type { StoreKitModule } from './types';

export const StoreKitNativeModule: StoreKitModule | undefined = undefined;
