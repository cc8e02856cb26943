/*
 * Leaves Sign in with Apple undefined, so that callers find it absent in a browser.
 */
import type { AppleSignInModule } from './types';

export type { AppleLogin, AppleSignInModule } from './types';

export const AppleSignInNativeModule: AppleSignInModule | undefined = undefined;
