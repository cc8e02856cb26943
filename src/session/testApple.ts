/*
 * Stands in for Apple's native sign-in module. Its methods read `simulatedApple` when they are
 * called, so a test steers the next answer by changing that object's fields. A `failure` that is
 * set wins over `answer`.
 */
import type { AppleLogin, AppleSignInModule } from '@/platform/appleSignIn';

const FIRST_LOGIN: AppleLogin = {
  user: 'apple-user',
  identityToken: 'apple-token',
  email: 'ann@example.org',
  fullName: { givenName: 'Ann', familyName: 'Lee' },
};

/** Apple's sign-in, as an Apple device offers it. */
export const simulatedApple = {
  supported: true,
  failure: null as unknown,
  answer: FIRST_LOGIN,
  state: 'authorized' as Awaited<ReturnType<AppleSignInModule['credentialState']>>,
  reset() {
    // Changes the one shared object in place, because `module` reads that object; settings last
    // until this runs.
    Object.assign(this, { supported: true, failure: null, answer: FIRST_LOGIN, state: 'authorized' });
  },
};

const module: AppleSignInModule = {
  isSupported: async () => simulatedApple.supported,
  async login() {
    if (simulatedApple.failure) throw simulatedApple.failure;
    return simulatedApple.answer;
  },
  credentialState: async () => simulatedApple.state,
};

export const platform = { AppleSignInNativeModule: module };
