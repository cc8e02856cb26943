import { NativeModules } from 'react-native';

/** Purchases through the App Store; absent on Android. */
export const StoreKitNativeModule: object | undefined = NativeModules.CorvathStoreKit ?? undefined;
