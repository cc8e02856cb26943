import { NativeModules } from 'react-native';
import type { StoreKitModule } from './types';

export type { StoreKitModule, StoreProduct, StoreTransaction } from './types';

/** Purchases through the App Store; absent on Android. */
export const StoreKitNativeModule: StoreKitModule | undefined = NativeModules.CorvathStoreKit ?? undefined;
