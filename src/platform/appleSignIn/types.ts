export interface AppleLogin {
  /** Apple's id of the user. */
  user: string;
  identityToken: string | null;
  /** Apple tells the address and the name only at the first login. */
  email?: string | null;
  fullName?: { givenName?: string | null; familyName?: string | null } | null;
}

export interface AppleSignInModule {
  isSupported(): Promise<boolean>;
  /** Fails with the code 1001 when the user cancels and 1000 when the login wasn't completed. */
  login(scopes: readonly ('fullName' | 'email')[]): Promise<AppleLogin>;
  credentialState(user: string): Promise<'authorized' | 'revoked' | 'notFound' | 'transferred'>;
}
