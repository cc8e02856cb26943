export const StoreKitNativeModule: object | undefined = undefined;
