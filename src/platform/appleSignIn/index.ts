import { NativeModules } from 'react-native';
import type { AppleSignInModule } from './types';

export type { AppleLogin, AppleSignInModule } from './types';

/** Sign in with Apple; absent on Android. */
export const AppleSignInNativeModule: AppleSignInModule | undefined =
  NativeModules.CorvathAppleSignIn ?? undefined;
