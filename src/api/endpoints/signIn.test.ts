/*
 * Runs the sign-in endpoints through the shared service against a backend made for tests, from
 * guest registration to e-mail codes, Telegram and account conversion. The tests steer that
 * backend with `failNext`, which prepares the answer for a path, and with `turn`, which sets off a
 * named event. They then check both the returned result and the tokens left in storage. Steps
 * inside a test build on one another, because the stored token decides for which account the next
 * request speaks.
 */
import { apiService as service } from '@/api/apiService';
import { signInAsGuest, signInAsOwner, backendForTests } from '@/api/testBackend';
import { getDeviceId } from '@/core/identity';
import { storage } from '@/core/storage';

const backend = backendForTests();
const { failNext, turn } = backend;

describe('guests', () => {
  test('register with whatever field holds the token, and are found again', async () => {
    const first = await signInAsGuest();
    expect(first).toMatchObject({ success: true, data: { trial_end: null, me: { role: 'guest' } } });
    expect(await storage.getAuthToken()).toBe(first.data?.token);
    // Registering the same device again must lead back to the same guest, not create a second one.
    expect((await signInAsGuest()).data?.guest_id).toBe(first.data?.guest_id);

    // The answer names nothing but `token`, so the rest has to be filled in: the device id stands
    // in for the guest id, and both dates become null.
    failNext({ path: '/devices/register/', body: { success: true, data: { token: 'only' } } });
    expect((await signInAsGuest()).data).toEqual({
      guest_id: await getDeviceId(),
      token: 'only',
      trial_end: null,
      expires_at: null,
    });
    failNext({ path: '/devices/register/', body: { success: true, data: { user: { id: 1 } } } });
    expect(await signInAsGuest()).toEqual({
      success: false,
      error: 'Сервер не вернул access token после регистрации устройства',
    });
    // The refused registration above must not touch storage: the token of the last good answer is
    // still there.
    expect(await storage.getAuthToken()).toBe('only');
  });

  test('become owners of their account with an e-mail address, or of the one that has it', async () => {
    // The address gets its owner first. Clearing the tokens then lets the device register as a
    // guest, whose account is a different one.
    await signInAsOwner('taken@corvath.example');
    await storage.clearAuth();
    const { data: guest } = await signInAsGuest();
    // Each binding needs a challenge of its own, because the code is checked against the id that
    // the start call returned.
    const bind = async (email: string) => {
      const started = await service.emailBindStart(email);
      return service.emailBindVerify(started.data!.challenge_id, '424242');
    };
    const bound = await bind('new@corvath.example');
    // The guest keeps its id and only gains the address and the owner role, so nothing it had is
    // lost to a new account.
    expect(bound).toMatchObject({
      success: true,
      data: { role: 'owner', user: { id: guest!.guest_id, email: 'new@corvath.example' } },
    });
    // `emailBindVerify` stores no tokens, so the test does it. From here on the bindings are
    // requested by an owner and no longer by a guest.
    await storage.setAuthToken((bound.data as { accessToken: string }).accessToken);

    expect(await bind('taken@corvath.example')).toEqual({ success: false, errorCode: 'email_conflict' });
    // An owner who adds a free address stays in the same account and gets a confirmation without
    // tokens, unlike the guest above.
    expect(await bind('second@corvath.example')).toEqual({
      success: true,
      data: { switched_account: false, emailVerified: true, email: 'second@corvath.example' },
    });
    const { data: started } = await service.emailBindStart('x@corvath.example');
    failNext({ path: '/auth/email-bind/verify/', status: 409, code: 'email_conflict' });
    expect(await service.emailBindVerify(started!.challenge_id, '424242')).toEqual({
      success: false,
      errorCode: 'EMAIL_BIND_VERIFY_FAILED',
    });
    // The result is compared as a whole: a failed start carries its code and no message.
    expect(await service.emailBindStart('no address')).toEqual({
      success: false,
      errorCode: 'EMAIL_BIND_START_FAILED',
    });
  });
});

describe('sign-in', () => {
  test('refusals keep the code of the backend', async () => {
    await service.authEmailStart('a@corvath.example');
    expect(await service.authEmailVerify('a@corvath.example', '000000')).toMatchObject({
      success: false,
      errorCode: 'email_code_invalid',
      httpStatus: 400,
    });
    turn('next-email-limited');
    expect(await service.authEmailStart('a@corvath.example')).toMatchObject({
      errorCode: 'rate_limited',
      httpStatus: 429,
    });
    // A refusal that brings its own text keeps it; the fallback text of the endpoint does not
    // replace it.
    failNext({ path: '/auth/email/start/', body: { success: false, error: 'Почта не работает' } });
    expect(await service.authEmailStart('a@corvath.example')).toEqual({
      success: false,
      error: 'Почта не работает',
    });
  });

  test('the link of the e-mail signs in without storing tokens', async () => {
    await storage.clearAuth();
    await service.authEmailStart('link@corvath.example');
    // The link token is read from the state of the backend, in place of opening the e-mail.
    const { linkToken } = backend.state.emailCodes.get('link@corvath.example')!;
    expect(await service.authEmailComplete(linkToken)).toMatchObject({
      success: true,
      data: { role: 'owner', accessToken: expect.any(String) },
    });
    // Storage was emptied at the start, so null proves that completing the link wrote nothing.
    expect(await storage.getAuthToken()).toBeNull();
  });

  test('the role follows the account session, not the role text', async () => {
    // The word "owner" alone proves nothing and gives "unknown", while "child" is believed as it
    // stands. In the last row the account session outweighs the text: `role` says guest, yet
    // `canManageAccount` makes it an owner.
    const roles: [object, string][] = [
      [{ role: 'owner' }, 'unknown'],
      [{ user_role: 'child' }, 'child'],
      [{ role: 'guest', accountSession: { version: 2, kind: 'identity', canManageAccount: true } }, 'owner'],
    ];
    for (const [fields, role] of roles) {
      // The access token has to be present in each row, because without one the call fails before
      // a role is returned.
      failNext({ path: '/auth/telegram/', body: { success: true, data: { accessToken: 'a', ...fields } } });
      expect((await service.authenticateWithToken('t')).data?.role).toBe(role);
    }
    failNext({ path: '/auth/telegram/', body: { success: true, data: { user: { id: 1 } } } });
    expect(await service.authenticateWithToken('t')).toEqual({
      success: false,
      error: 'Сервер не вернул access token',
    });
  });

  test('the Telegram bot confirms a login and links an account', async () => {
    const { data: link } = await service.getTelegramLinkToken();
    expect((await service.getTelegramLoginStatus(link!.link_token)).data?.status).toBe('pending');
    turn('telegram-confirm');
    const status = await service.getTelegramLoginStatus(link!.link_token);
    expect(status.data).toMatchObject({ status: 'linked', role: 'owner', user: { telegramId: '700100' } });

    // The Telegram user has just signed in to an account of its own, so confirming the link for
    // this other owner ends in a conflict.
    await signInAsOwner('other@corvath.example');
    const { data: wanted } = await service.createTelegramLink();
    turn('telegram-confirm');
    expect((await service.getTelegramLinkStatus(wanted!.token!)).data?.status).toBe('conflict');
  });

  test('a conversion without a token leaves the stored one alone', async () => {
    await signInAsGuest();
    const token = await storage.getAuthToken();
    // An empty access token counts as none: the conversion still succeeds, and the guest's token
    // survives.
    failNext({
      path: '/app-user/convert/',
      body: { success: true, data: { accessToken: '', role: 'guest' } },
    });
    expect((await service.convertAppUser('t')).data?.role).toBe('guest');
    expect(await storage.getAuthToken()).toBe(token);
  });

  test('nothing that the guest sends goes out under the tokens of the account that is about to enter', async () => {
    await signInAsGuest();
    await service.authEmailStart('next@corvath.example');
    const { data } = await service.authEmailVerify('next@corvath.example', '424242');
    expect(await storage.getAuthToken()).toBe(data!.accessToken);
    // The new account's token is already in storage, but the session has not been invalidated yet.
    // A write in this gap is refused, or the guest's name would land in the account that is
    // entering.
    expect((await service.updateUserName('Guest')).success).toBe(false);
    storage.invalidateSession();
    // Read back under the new session, the name shows that the refused change never reached the
    // account.
    expect((await service.getUser()).data?.name).not.toBe('Guest');
    expect((await service.updateUserName('Owner')).success).toBe(true);
  });

  test('a conversion that leads to another account is known as unfinished until that account is entered', async () => {
    await signInAsGuest();
    const data = { accessToken: 'a', refreshToken: 'r', user: { id: 9 } };
    failNext({ path: '/app-user/convert/', body: { success: true, data } });
    await service.convertAppUser('t');
    expect([await storage.getAuthToken(), await storage.getRefreshToken()]).toEqual(['a', 'r']);
    // The marker is kept next to the tokens, so that an interrupted switch to the other account
    // can be recognised.
    expect(await storage.getString('@corvath:unfinished_sign_in')).toBe('tokens');
    await storage.clearAll();
  });
});
