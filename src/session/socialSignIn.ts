/*
 * Asks the platform's Apple module for a login and turns the result into the credential that the
 * backend takes. Failures of the login are sorted into four kinds, and `socialAuthErrorKey` later
 * picks the text by kind. The sorting accepts values of any shape, so that screens can pass on
 * whatever they caught.
 */
import { getDeviceName } from '@/core/identity';
import type { TextKey } from '@/i18n/textKey';
import { AppleSignInNativeModule, type AppleLogin } from '@/platform/appleSignIn';

type SocialAuthErrorKind = 'cancelled' | 'unavailable' | 'incomplete' | 'failed';

/**
 * `kind` is what code decides by; `message` is in English and has no part in choosing the text for
 * the user.
 */
export class SocialAuthError extends Error {
  override readonly name = 'SocialAuthError';

  constructor(
    readonly kind: SocialAuthErrorKind,
    message: string,
  ) {
    super(message);
  }
}

/** What the backend's social sign-in takes. */
interface SocialCredential {
  provider: 'apple';
  identityToken: string;
  email?: string;
  name?: string;
}

/** Gives Apple's word for who the user is, or fails with a `SocialAuthError`. */
export async function signInWithApple(): Promise<SocialCredential> {
  const apple = AppleSignInNativeModule;
  if (!apple || !(await apple.isSupported())) {
    throw new SocialAuthError('unavailable', 'Apple Sign In is not supported on this device');
  }
  // The `catch` belongs to this call alone, so `loginError` sees just what the login itself threw.
  const login = await apple.login(['fullName', 'email']).catch((failure) => {
    throw loginError(failure);
  });
  // A simulator knows no credential states.
  if ((await getDeviceName()) !== 'Simulator' && (await apple.credentialState(login.user)) !== 'authorized') {
    throw new SocialAuthError('failed', 'Apple credential is not authorized');
  }
  if (!login.identityToken) throw new SocialAuthError('failed', 'Apple did not return identityToken');
  // Empty when Apple gives neither part of the name; the spread below then leaves `name` out of
  // the credential altogether.
  const name = fullNameOf(login);
  return {
    provider: 'apple',
    identityToken: login.identityToken,
    ...(login.email && { email: login.email }),
    ...(name && { name }),
  };
}

/**
 * Cancellation is tested first, so a failure with code 1000 whose message says "canceled" counts
 * as cancelled, not as incomplete.
 */
function loginError(failure: unknown): SocialAuthError {
  if (isSocialAuthCancelled(failure)) {
    return new SocialAuthError('cancelled', 'Apple Sign In cancelled by user');
  }
  const { code, message } = detailsOf(failure);
  if (code === '1000') return new SocialAuthError('incomplete', 'Apple Sign In was not completed (1000)');
  return new SocialAuthError('failed', message || 'Apple Sign In failed');
}

/**
 * Filtering before the join avoids stray spaces: "Ann" with a null family name gives "Ann".
 */
function fullNameOf({ fullName }: AppleLogin): string {
  return [fullName?.givenName, fullName?.familyName].filter(Boolean).join(' ');
}

export function isSocialAuthCancelled(error: unknown): boolean {
  // An error already sorted is judged by its kind, without a second look at its message.
  if (error instanceof SocialAuthError) return error.kind === 'cancelled';
  const { code, message } = detailsOf(error);
  // The optional "l" covers both spellings, "canceled" and "cancelled".
  return code === '1001' || /cancell?ed/i.test(message);
}

/** The text to show for a failed sign-in; none when the user cancelled it. */
export function socialAuthErrorKey(error: unknown): TextKey | null {
  if (isSocialAuthCancelled(error)) return null;
  const kind = error instanceof SocialAuthError ? error.kind : 'failed';
  if (kind === 'unavailable') return 'auth.appleSignInUnavailable';
  return kind === 'incomplete' ? 'auth.appleSignInIncomplete' : 'auth.appleSignInError';
}

/**
 * Makes any thrown value readable: the number 1001 becomes "1001", and null, undefined or a bare
 * string gives two empty strings.
 */
function detailsOf(failure: unknown): { code: string; message: string } {
  const { code, message } = (failure ?? {}) as { code?: unknown; message?: unknown };
  return { code: String(code ?? ''), message: typeof message === 'string' ? message : '' };
}
