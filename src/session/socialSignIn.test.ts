/*
 * Runs `signInWithApple` against a simulated Apple module and checks the credential it gives, the
 * kind of each failure and the text key chosen for it. The tests steer the simulation by changing
 * its fields before the call.
 */
import { simulatedApple } from './testApple';
import { isSocialAuthCancelled, signInWithApple, SocialAuthError, socialAuthErrorKey } from './socialSignIn';

// Jest lifts this above the imports, hence the `require` inside. It yields the same module
// instance as the import, so changes to `simulatedApple` reach the code under test.
jest.mock('@/platform/appleSignIn', () => require('./testApple').platform);

// The tests alter one shared object; without the reset a situation would leak into the next test.
beforeEach(() => simulatedApple.reset());

test('hands over what Apple tells about the user', async () => {
  await expect(signInWithApple()).resolves.toEqual({
    provider: 'apple',
    identityToken: 'apple-token',
    email: 'ann@example.org',
    name: 'Ann Lee',
  });
  simulatedApple.answer = {
    user: 'u',
    identityToken: 'next',
    fullName: { givenName: 'Ann', familyName: null },
  };
  await expect(signInWithApple()).resolves.toEqual({ provider: 'apple', identityToken: 'next', name: 'Ann' });
});

// Codes appear both as number and as string, and the message in odd case with a single "l",
// because failures come in all these shapes.
test.each([
  [{ supported: false }, 'unavailable', 'auth.appleSignInUnavailable'],
  [{ failure: { code: 1001 } }, 'cancelled', null],
  [{ failure: new Error('The request was CanceLed') }, 'cancelled', null],
  [{ failure: { code: '1000' } }, 'incomplete', 'auth.appleSignInIncomplete'],
  [{ failure: new Error('No network') }, 'failed', 'auth.appleSignInError'],
  [{ state: 'revoked' }, 'failed', 'auth.appleSignInError'],
  [{ answer: { user: 'u', identityToken: null } }, 'failed', 'auth.appleSignInError'],
] as const)('%j is the failure "%s"', async (situation, kind, key) => {
  Object.assign(simulatedApple, situation);
  // Turns the rejection into a value. A sign-in that wrongly succeeds gives a plain object, which
  // the next check refuses.
  const error = await signInWithApple().catch((failure) => failure);
  expect(error).toBeInstanceOf(SocialAuthError);
  expect(error.kind).toBe(kind);
  expect(socialAuthErrorKey(error)).toBe(key);
});

test('what is no failure of the sign-in is no cancellation either', () => {
  // The kind outweighs the message, even one that reads "cancelled".
  expect(isSocialAuthCancelled(new SocialAuthError('failed', 'cancelled'))).toBe(false);
  expect(isSocialAuthCancelled(undefined)).toBe(false);
  expect(socialAuthErrorKey('?')).toBe('auth.appleSignInError');
});
