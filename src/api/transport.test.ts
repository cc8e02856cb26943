/*
 * Runs a real client against two local HTTP servers, a primary and a fallback, and judges it by
 * three things: which requests reached each server, what the caller got, and which tokens are left
 * in storage. A test scripts the answers, sometimes changes the stored session from within a
 * server's handler to place an event in the middle of a request, and then compares the recorded
 * requests in order. Storage, the two session handlers and the list of running servers are shared
 * by the tests, so hooks reset them around each one. The later tests move a faked clock by hand to
 * reach timeouts and the delay before a second read, and the last group checks the conversion of
 * failures to results without a server.
 */
import { getDeviceId } from '@/core/identity';
import { storage } from '@/core/storage';
import { until } from '@/tools/testUntil';
import * as time from '@/platform/appState/inTime';

import { persistMobileSessionTokens } from './accountRecords';
import { resultOf } from './endpoints/envelope';
import { simulated } from '@/platform/testing';
import { TransportFailure } from './http';
import { isPublicEndpoint } from './publicPaths';
import { handleError } from './result';
import { setAuthErrorHandler, setAuthRefreshFailedHandler } from './sessionHandlers';
import { startTestServer, type Answer, type SeenRequest } from './testServer';
import { Transport } from './transport';

type Server = Awaited<ReturnType<typeof startTestServer>>;

/**
 * Emptied after each test. A test may call backends more than once, so the servers are collected
 * here rather than returned for stopping.
 */
const servers: Server[] = [];
/**
 * The service's own refusal: JSON with success false. The same status with a page or with other
 * JSON is not taken as the service speaking, and several tests turn on that difference.
 */
const REFUSED = { success: false, error_code: 'refresh_refused', error: 'Sign in again' };
const authError = jest.fn();
const refreshFailed = jest.fn();

/**
 * Each call gives a new client with no origin chosen yet, so the first request goes to the
 * primary. Unless a test says otherwise the fallback answers 200 with an empty success, so a
 * request that strays there succeeds instead of failing: where that matters, check second.seen
 * too.
 */
async function backends(
  primary: (request: SeenRequest, count: number) => Answer | Promise<Answer>,
  fallback: (request: SeenRequest, count: number) => Answer | Promise<Answer> = () => ({}),
) {
  const first = await startTestServer(primary);
  const second = await startTestServer(fallback);
  servers.push(first, second);
  return {
    first,
    second,
    client: new Transport({ primary: first.origin, fallback: second.origin }),
  };
}

/**
 * The whole header with its "Bearer " prefix, or undefined when the request carried no token.
 */
const bearer = (request: SeenRequest) => request.headers.authorization;
/**
 * Turns any outcome into a value to compare: 'answered', the HTTP status if a response came, or
 * else the message, such as 'Session changed'. As the rejection is handled here, a test may also
 * leave the promise unawaited while it arranges something else.
 */
const statusOf = (promise: Promise<unknown>) =>
  promise.then(
    () => 'answered',
    (failure) => (failure as TransportFailure).response?.status ?? (failure as Error).message,
  );

beforeEach(async () => {
  await storage.clearAuth();
  // mockReset returns the mock itself, so this one call both forgets the calls of the former test
  // and installs the handler.
  setAuthErrorHandler(authError.mockReset());
  setAuthRefreshFailedHandler(refreshFailed.mockReset());
});

// Real timers return before the servers are stopped, so that the shutdown doesn't depend on a
// clock standing still. splice(0) empties the shared list while handing over its servers, so none
// is stopped twice.
afterEach(() => {
  jest.useRealTimers();
  jest.restoreAllMocks();
  return Promise.all(servers.splice(0).map((server) => server.stop()));
});

/** Time passes for the client only when the test lets it, however long the servers take. */
const stopClock = () => jest.useFakeTimers({ doNotFake: ['nextTick', 'setImmediate', 'queueMicrotask'] });

test('sends paths with their slash, the token where it belongs and the installation id', async () => {
  const { first, client } = await backends(() => ({}));
  await storage.setAuthToken('t1');
  // The undefined parameter must vanish from the query rather than be sent as the text
  // "undefined".
  await client.get('/me', { params: { platform: 'android', none: undefined } });
  // The slash has to go before the query: /x?a=1 becomes /x/?a=1, not /x?a=1/.
  await client.get('/x?a=1');
  await client.get('/plans/');
  await client.post('/auth/email/start/', { email: 'a@b.c' });
  await client.post('/auth/logout/');

  expect(first.urls()).toEqual([
    'GET /me/?platform=android',
    'GET /x/?a=1',
    'GET /plans/',
    'POST /auth/email/start/',
    'POST /auth/logout/',
  ]);
  // Only the start of the e-mail sign-in goes without the token. Logout lies under /auth/ too but
  // needs it, so the prefix alone can't decide.
  expect(first.seen.map(bearer)).toEqual(['Bearer t1', 'Bearer t1', 'Bearer t1', undefined, 'Bearer t1']);
  const id = await getDeviceId();
  expect(first.seen.every(({ headers }) => headers['x-device-id'] === id)).toBe(true);
  expect(first.seen[3]).toMatchObject({
    headers: { 'content-type': 'application/json' },
    body: { email: 'a@b.c' },
  });
  // A server may refuse a typed body that isn't there.
  expect(first.seen[4]!.headers['content-type']).toBeUndefined();
});

// The pairs lie close together on purpose: /devices/register/ is public while
// /devices/register_current/ is not, so a match by bare prefix would let the second go out without
// its token.
test.each([
  ['/devices/register/', true],
  ['/devices/register_current/', false],
  ['/tv-pairing/poll/', true],
  ['/tv-pairing/approve/', false],
  ['/auth/email-bind/start/', false],
  ['/in-app/plans_sale/events/', false],
  ['/surveys/trust_2026/responses/', false],
])('public path %s: %s', (path, expected) => {
  expect(isPublicEndpoint(path)).toBe(expected);
});

describe('an answer of 401', () => {
  /** Accepts "new" only; "/auth/refresh/" answers as given. */
  const expiring = (refresh: Answer) => (request: SeenRequest) => {
    if (request.url === '/auth/refresh/') return refresh;
    return bearer(request) === 'Bearer new'
      ? {}
      : { status: 401, body: { success: false, error: 'expired' } };
  };

  // The installation id is fetched first so that it exists before a test makes the keychain fail
  // or counts requests. Each test then starts with an expired token that the refresh token r1 can
  // renew.
  beforeEach(async () => {
    await getDeviceId();
    await storage.setAuthToken('old');
    await storage.setRefreshToken('r1');
  });

  test('renews the token once for all that wait, and sends them again', async () => {
    const { first, client } = await backends(
      expiring({ body: { data: { access_token: 'new', refresh_token: 'r2' } } }),
    );
    // The three are sent together, so each can meet its 401 before the renewed token is there.
    // They have to share one refresh instead of starting three with the same r1.
    await Promise.all([client.get('/a/'), client.get('/b/'), client.post('/c/', {})]);
    const refreshes = first.seen.filter(({ url }) => url === '/auth/refresh/');
    expect(refreshes.map(({ body }) => body)).toEqual([
      { refreshToken: 'r1', device_id: await getDeviceId() },
    ]);
    // Three refused requests, one refresh and three repeats make seven.
    expect(first.seen).toHaveLength(7);
    expect([await storage.getAuthToken(), await storage.getRefreshToken()]).toEqual(['new', 'r2']);
  });

  test('in plain text renews the token, too', async () => {
    const renew = expiring({ body: { data: { access_token: 'new' } } });
    const { client } = await backends((request) =>
      bearer(request) === 'Bearer old' ? { status: 401, body: 'Unauthorized' } : renew(request),
    );
    expect(await statusOf(client.get('/a/'))).toBe('answered');
  });

  test.each<[string, Answer, boolean]>([
    ['401', { status: 401, body: REFUSED }, true],
    ['400', { status: 400, body: REFUSED }, true],
    ['503', { status: 503, body: REFUSED }, false],
    ['429', { status: 429, body: REFUSED }, false],
    ['408', { status: 408, body: REFUSED }, false],
    ['403 of a proxy', { status: 403, body: '<h1>Forbidden</h1>' }, false],
    ['404 of another server', { status: 404, body: { message: 'no route' } }, false],
    ['no token', { body: { success: true, data: {} } }, false],
  ])('signs out only when the refresh is refused: %s', async (_case, refresh, signsOut) => {
    // A refusal needs both a fitting status and the service's JSON. REFUSED with 503, 429 or 408
    // may pass with time, and the 403 page and the 404 without success false come from something
    // else, so neither ends the session.
    const { client } = await backends(expiring(refresh));
    // Whatever became of the refresh, the caller gets the 401 of its own request, not the
    // refresh's 503 or 404.
    expect(await statusOf(client.get('/a/'))).toBe(401);
    expect(refreshFailed).toHaveBeenCalledTimes(signsOut ? 1 : 0);
    expect(authError).not.toHaveBeenCalled();
    // Even after a refusal the client leaves the refresh token in place. It reports through the
    // handler, and clearing up is left to whoever set it.
    expect(await storage.getRefreshToken()).toBe('r1');
  });

  test('without a refresh token wipes the tokens and tells the session, if it is the service that refuses', async () => {
    await storage.clearAuth();
    await storage.setAuthToken('old');
    // A page with status 401 may come from a network in between. Wiping the token for it would
    // sign the user out just for joining a hotel's network.
    const proxy = await backends(() => ({ status: 401, body: '<h1>Sign in to the hotel</h1>' }));
    await statusOf(proxy.client.get('/a/'));
    expect(await storage.getAuthToken()).toBe('old');

    // Now the 401 carries JSON with success false. With no refresh token to try, the access token
    // is wiped and authErrorHandler is called, once.
    const { client } = await backends(expiring({}));
    expect(await statusOf(client.get('/a/'))).toBe(401);
    expect(await storage.getAuthToken()).toBeNull();
    expect(authError).toHaveBeenCalledTimes(1);
  });

  test('is left to the caller for reports, public paths and requests without a token', async () => {
    const { first, client } = await backends(() => ({ status: 401 }));
    for (const path of ['/analytics/events/', '/diagnostics/reports/', '/plans/']) {
      expect(await statusOf(client.post(path))).toBe(401);
    }
    await storage.clearAuth();
    expect(await statusOf(client.get('/me/'))).toBe(401);
    // Three posts and one get, each sent once: no refresh and no repeat, although a refresh token
    // was stored during the posts.
    expect(first.seen).toHaveLength(4);
    expect(authError).not.toHaveBeenCalled();
  });

  test('a keychain that fails at the refresh costs neither the new refresh token nor the session', async () => {
    const { client } = await backends(
      expiring({ body: { data: { accessToken: 'new', refreshToken: 'r2' } } }),
    );
    // Two writes in a row fail, and r2 must still be readable afterwards. Losing it would leave
    // the session with r1, which the refresh has just replaced.
    for (let times = 0; times < 2; times++) simulated.keychain.controls.failNext('setGenericPassword');
    expect(await statusOf(client.get('/a/'))).toBe('answered');
    expect([await storage.getAuthToken(), await storage.getRefreshToken()]).toEqual(['new', 'r2']);

    await storage.setAuthToken('old');
    await storage.setRefreshToken('r2');
    // Three for the installation id, three for the refresh token.
    for (let times = 0; times < 6; times++) simulated.keychain.controls.failNext('getGenericPassword');
    // The failed reads must not pass for "no refresh token": that case wipes the tokens and calls
    // authErrorHandler, as tested above. Here the caller gets its 401, and r2 is still there once
    // the keychain answers again.
    expect(await statusOf(client.get('/a/'))).toBe(401);
    expect(await storage.getRefreshToken()).toBe('r2');
    expect(authError).not.toHaveBeenCalled();
  });

  test('that comes late is not repeated under the next account, which the same process signed in', async () => {
    const { first, client } = await backends(async (request) => {
      // The account changes while the POST is under way, so its 401 speaks of a token that is no
      // longer the stored one. A repeat would carry "Bearer guest", get 200 and give the guest the
      // name Ann. Renewing with r9 would be just as wrong, hence the single request expected
      // below.
      if (request.method === 'POST' && bearer(request) === 'Bearer old') {
        await storage.clearAuth(); // what a refused renewal does
        await storage.setAuthToken('guest');
        await storage.setRefreshToken('r9');
        return { status: 401, body: REFUSED };
      }
      return {};
    });
    expect(await statusOf(client.post('/account/name/', { name: 'Ann' }))).toBe(401);
    expect(first.urls()).toEqual(['POST /account/name/']);
    expect(await storage.getAuthToken()).toBe('guest');
    expect(authError).not.toHaveBeenCalled();
  });

  test('a sign-in while the renewed tokens are being stored is not mixed with them', async () => {
    const { client } = await backends(
      expiring({ body: { data: { accessToken: 'new', refreshToken: 'r2' } } }),
    );
    let signIn: Promise<unknown> | undefined;
    const keychain = simulated.keychain.api;
    // Only the first keychain write is intercepted; the call inside reaches the real function. The
    // sign-in starts there and the write goes on once Bob's access token is visible, so both sets
    // of tokens are being stored at the same time. The result to rule out is a mixed pair such as
    // 'of Bob' with 'r2'.
    jest.spyOn(keychain, 'setGenericPassword').mockImplementationOnce(async (...write) => {
      signIn = persistMobileSessionTokens({ accessToken: 'of Bob', refreshToken: 'r of Bob' });
      await until(async () => (await storage.getAuthToken()) === 'of Bob');
      return keychain.setGenericPassword(...write);
    });
    await statusOf(client.get('/a/'));
    // The sign-in was only started inside the write, so it has to finish before the pair is read.
    await signIn;
    expect([await storage.getAuthToken(), await storage.getRefreshToken()]).toEqual(['of Bob', 'r of Bob']);
  });

  test('a sign-in that fails during the refresh costs the session nothing', async () => {
    let fail = () => {};
    const hasFailed = new Promise<void>((resolve) => (fail = resolve));
    const renew = expiring({ body: { data: { accessToken: 'new', refreshToken: 'r2' } } });
    const { first, client } = await backends(async (request) => {
      if (request.url === '/auth/refresh/') {
        // Each raises the session epoch.
        storage.invalidateSession();
        fail();
        // The refresh is held until /b/ has arrived with the old token. Its 401 therefore falls
        // into the running refresh, which it must join although the epoch has risen since that
        // refresh began.
        await until(() => first.urls().filter((url) => url === 'GET /b/').length === 1);
      }
      return renew(request);
    });
    // This request belongs to the epoch before the failed sign-in, so its own outcome is left
    // unchecked. It serves to start the refresh.
    void statusOf(client.get('/a/'));
    await hasFailed;
    expect(await statusOf(client.get('/b/'))).toBe('answered');
    expect(first.urls().filter((url) => url === 'POST /auth/refresh/')).toHaveLength(1);
    expect([await storage.getAuthToken(), await storage.getRefreshToken()]).toEqual(['new', 'r2']);
  });

  test('a logout during the refresh leaves nothing of the old session behind', async () => {
    const { client } = await backends(async (request) => {
      if (request.url !== '/auth/refresh/') return { status: 401 };
      // As in the test before, the epoch rises during the refresh, but here the stored tokens are
      // gone as well. There the renewed pair had to be kept, here it must be dropped, so the epoch
      // alone can't decide.
      storage.invalidateSession();
      await storage.clearAuth();
      return { body: { data: { accessToken: 'new', refreshToken: 'r2' } } };
    });
    await statusOf(client.get('/a/'));
    expect([await storage.getAuthToken(), await storage.getRefreshToken()]).toEqual([null, null]);
    // The session has already ended by logout, so there is nobody left to sign out.
    expect(refreshFailed).not.toHaveBeenCalled();
  });
});

test('only who names the token of an account about to enter asks with it, and never renews it', async () => {
  const { first, client } = await backends(() => ({ status: 401, body: REFUSED }));
  await storage.setRefreshToken('of the former account');
  // From here 'next' is usable only by a request that names it. The loop checks this with another
  // token stored and with 'next' itself stored.
  client.holdBack('next');
  for (const stored of ['old', 'next']) {
    await storage.setAuthToken(stored);
    // The 401 goes straight to the caller. The stored refresh token belongs to the former account,
    // and renewing with it would bring that account's tokens back.
    expect(await statusOf(client.get('/subscription/vless/', { accessToken: 'next' }))).toBe(401);
  }
  // 'next' is now the stored token, but this request doesn't name it, so it fails before it is
  // sent. The two requests seen are those of the loop.
  expect(await statusOf(client.get('/a/'))).toBe('Session changed');
  expect(first.seen.map(bearer)).toEqual(['Bearer next', 'Bearer next']);
  expect(authError).not.toHaveBeenCalled();
});

test('answers that arrive after the session changed are dropped, and bound requests are not sent', async () => {
  const { first, client } = await backends(() => {
    storage.invalidateSession();
    return {};
  });
  // Read before the first request, whose handler raises the epoch. By the time /b/ is bound to
  // this number it is out of date.
  const epoch = storage.getSessionEpoch();
  expect(await resultOf(client.get('/a/'))).toEqual({ success: false, error: 'Session changed' });
  expect(await statusOf(client.get('/b/', { _requiredSessionEpoch: epoch }))).toBe('Session changed');
  expect(first.urls()).toEqual(['GET /a/']);
});

test('a GET is repeated once after a server fault, on the same origin; a POST is not', async () => {
  const { first, second, client } = await backends(() => ({ status: 503, body: '<h1>down</h1>' }));
  // The mocked pause replaces the wait with a POST, which gets a 503 too. If a POST were repeated,
  // it would pause as well and a second call would show up; the single [600] and the order GET,
  // POST, GET rule that out.
  const pause = jest.spyOn(time, 'pause').mockImplementation(async () => {
    await statusOf(client.post('/b/'));
  });
  // The body is a page and holds no message, so the text is the transport's own with the path
  // added in brackets. The page doesn't hide the 503: it counts as an answer, and the fallback is
  // left alone.
  expect(await resultOf(client.get('/a/'))).toEqual({
    success: false,
    error: 'Request failed with status code 503 (/a/)',
    httpStatus: 503,
  });
  expect(pause.mock.calls).toEqual([[600]]);
  expect(first.urls()).toEqual(['GET /a/', 'POST /b/', 'GET /a/']);
  expect(second.seen).toEqual([]);
});

test('an origin that gives no answer is left for the fallback, for good', async () => {
  const { first, second, client } = await backends(() => 'silence');
  stopClock();
  const sent = client.post('/a/', { n: 1 });
  await until(() => first.seen.length === 1);
  // The wait for the first origin is over after 15 seconds of faked time. The clock moves only
  // once the server has the request, so what runs out is the wait for an answer.
  await jest.advanceTimersByTimeAsync(15_000);
  await sent;
  await client.get('/b/');
  expect(first.urls()).toEqual(['POST /a/']);
  // The same POST goes out again with its body, so the first server may have acted on it as well.
  // The next request starts at the fallback and costs no second wait.
  expect(second.urls()).toEqual(['POST /a/', 'GET /b/']);
  expect(second.seen[0]!.body).toEqual({ n: 1 });
  expect(client.getApiBaseUrl()).toBe(`${second.origin}/api/mobile/v1`);
});

/**
 * The byte order mark and the line break stand before the doctype, so a check that expects the
 * page to start at the first character would miss it.
 */
const PAGE = '\ufeff\n<!DOCTYPE html><title>Sign in to the hotel</title>';

test.each([
  [200, PAGE],
  [401, PAGE],
  [401, 'Unauthorized'],
  [403, ''],
  [404, 'no such host'],
])('a %s with %j is no answer: the other origin is asked', async (status, body) => {
  const { client } = await backends(
    () => ({ status, body }),
    () => ({ body: 'second' }),
  );
  expect((await client.failoverPost('/app-user/register/')).data).toBe('second');
  expect(client.getApiBaseUrl()).toContain(client.origins.fallback);

  const blocked = await backends(
    () => ({ status, body }),
    () => ({ status, body }),
  );
  // A response did arrive, but it isn't reported as one: the failure has unanswered set, which
  // handleError does only when there is no response. As neither origin has proved itself, none is
  // chosen.
  expect(await resultOf(blocked.client.post('/a/'))).toMatchObject({ success: false, unanswered: true });
  expect(blocked.client.stickyBaseURL).toBeNull();
});

// The same page that makes a 200 or a 401 worthless leaves these two statuses standing, so the
// POST isn't sent a second time elsewhere.
test.each([413, 429])('a %s is an answer also as a page', async (status) => {
  const { second, client } = await backends(() => ({ status, body: PAGE }));
  expect(await statusOf(client.post('/a/'))).toBe(status);
  expect(second.seen).toEqual([]);
});

// Each step takes down the origin in use, so the choice has to move both ways: second, first,
// second, first. The first two steps go through post and get, the last two through failoverPost.
test('a fallback that falls silent is left again for the first origin', async () => {
  let down: 'first' | 'second' = 'first';
  const { first, client } = await backends(
    () => (down === 'first' ? 'hang up' : { body: 'first' }),
    () => (down === 'second' ? 'hang up' : { body: 'second' }),
  );
  expect((await client.post('/a/')).data).toBe('second');
  down = 'second';
  expect((await client.get('/b/')).data).toBe('first');
  expect(client.getApiBaseUrl()).toContain(first.origin);

  down = 'first';
  expect((await client.failoverPost('/c/')).data).toBe('second');
  down = 'second';
  expect((await client.failoverPost('/d/')).data).toBe('first');
});

test('when the fallback is silent too, a GET tries it once more and the primary stays in use', async () => {
  const { first, second, client } = await backends(
    () => 'hang up',
    () => 'hang up',
  );
  const answer = await resultOf(client.get('/a/'));
  // The wording depends on the layer that notices the broken connection, so either form will do.
  expect(answer).toMatchObject({ unanswered: true, error: expect.stringMatching(/network error|econn/i) });
  // The primary is asked once and the fallback twice: the repeat of a GET goes to the origin tried
  // last, not back to the start. With POST there would be no such repeat.
  expect([first.seen.length, second.seen.length]).toEqual([1, 2]);
  expect(client.stickyBaseURL).toBeNull();
});

test('a request that its caller cancelled goes nowhere else', async () => {
  const { first, second, client } = await backends(() => 'silence');
  const controller = new AbortController();
  const request = statusOf(client.get('/a/', { signal: controller.signal }));
  // The abort has to hit a request that is already out. To the client it looks much like silence,
  // which would otherwise send the request on to the fallback.
  await until(() => first.seen.length === 1);
  controller.abort();
  expect(await request).toBe('Request aborted');
  expect(second.seen).toEqual([]);
});

describe('hedged reads', () => {
  beforeEach(stopClock);

  /** Once the primary has been asked, the time comes to ask the fallback too. */
  async function letFallbackJoin(first: Server) {
    // The order matters: moving the clock before the primary has been asked could pass the 5000 ms
    // before the client starts to count them.
    await until(() => first.seen.length === 1);
    await jest.advanceTimersByTimeAsync(5000);
  }

  test('a quick answer is the only request', async () => {
    const { second, client } = await backends(() => ({ body: 'primary' }));
    expect((await client.hedgedGet('/me/')).data).toBe('primary');
    // Nor is there another to come.
    expect([second.seen, jest.getTimerCount()]).toEqual([[], 0]);
    expect(client.stickyBaseURL).toBeNull();
  });

  test.each<[string, Answer]>([
    ['slow', 'silence'],
    ['refused', { status: 404 }],
  ])('the fallback answers for a primary that is %s, and stays', async (_case, primary) => {
    const { first, client } = await backends(
      () => primary,
      () => ({ body: 'fallback' }),
    );
    const read = client.hedgedGet('/me/');
    await letFallbackJoin(first);
    expect((await read).data).toBe('fallback');
    // Nobody moves the clock for this read, so it can finish only by starting at the fallback. The
    // primary's count stays at one.
    expect((await client.hedgedGet('/me/')).data).toBe('fallback');
    expect(first.seen).toHaveLength(1);
  });

  test('out of sight, where no timer runs, the fallback is asked as soon as the primary has failed', async () => {
    const { client } = await backends(
      () => ({ status: 404 }),
      () => ({ body: 'fallback' }),
    );
    // The faked clock isn't moved here. A client that still waited for its timer would hang, so an
    // answer proves that the primary's 404 set off the second request.
    simulated.world.appState.set('background');
    expect((await client.hedgedGet('/me/')).data).toBe('fallback');
  });

  test('the last failure is the result when both fail', async () => {
    const { first, client } = await backends(
      () => ({ status: 404 }),
      () => ({ status: 410 }),
    );
    const read = statusOf(client.hedgedGet('/me/'));
    await letFallbackJoin(first);
    expect(await read).toBe(410);
    expect(client.stickyBaseURL).toBeNull();
  });

  test('the second read belongs to the session of the first', async () => {
    const { first, second, client } = await backends(() => 'silence');
    const read = statusOf(client.hedgedGet('/me/'));
    await until(() => first.seen.length === 1);
    // The session changes between the two reads. Sending the second one now would ask in the name
    // of another session, so it has to be given up before it leaves.
    storage.invalidateSession();
    await letFallbackJoin(first);
    expect(await read).toBe('Session changed');
    expect(second.seen).toEqual([]);
  });
});

test('a failover POST moves on only when there was no answer', async () => {
  // A 500 shows that the service got the request, so registering again elsewhere could do the work
  // twice. A dropped connection is treated as no answer, and the body goes along to the fallback.
  const refusing = await backends(() => ({ status: 500 }));
  expect(await statusOf(refusing.client.failoverPost('/devices/register/', { a: 1 }))).toBe(500);
  expect(refusing.second.seen).toEqual([]);

  const silent = await backends(() => 'hang up');
  await silent.client.failoverPost('/devices/register/', { a: 1 });
  expect(silent.second.seen[0]!.body).toEqual({ a: 1 });
  expect(silent.client.stickyBaseURL).toContain(silent.second.origin);
});

test('a form goes out as multipart with its boundary', async () => {
  const { first, client } = await backends(() => ({}));
  const form = new FormData();
  form.append('text', 'hello');
  // The caller's header has no boundary, and without one the server can't tell the parts of the
  // form apart. The client must not pass it on as it stands.
  await client.post('/support/', form, { headers: { 'content-type': 'multipart/form-data' } });
  expect(first.seen[0]!.headers['content-type']).toMatch(/^multipart\/form-data; ?boundary=/);
});

describe('handleError', () => {
  const answered = (status: number, data: unknown) =>
    new TransportFailure(`Request failed with status code ${status}`, {
      code: 'ERR_BAD_REQUEST',
      response: { status, data },
      request: { method: 'GET', path: '/a/' },
    });

  // Two key orders are at work. With success false, error_code comes first, so 'bad' beats 'x';
  // otherwise errorCode does, so 'a' beats 'b'. The first code present settles it even if it is no
  // text: the number 7 is dropped and 'x' isn't tried. An empty message gives way to error. The
  // timeout has no request, so it gets neither a path in its text nor unanswered.
  test.each([
    [new Error('Неверный формат'), { success: false, error: 'Неверный формат' }],
    [new Error(''), { success: false, error: 'Неизвестная ошибка' }],
    [
      answered(422, { success: false, error: 'no', error_code: 'bad', code: 'x', data: { n: 1 } }),
      { success: false, error: 'no', errorCode: 'bad', errorData: { n: 1 }, httpStatus: 422 },
    ],
    [
      answered(409, { success: false, error_code: 7, code: 'x' }),
      { success: false, error: 'Произошла ошибка', httpStatus: 409 },
    ],
    [
      answered(400, { message: '', error: 'second', errorCode: 'a', error_code: 'b' }),
      { success: false, error: 'second', errorCode: 'a', httpStatus: 400 },
    ],
    [
      new TransportFailure('timeout of 5ms exceeded', { code: 'ECONNABORTED' }),
      { success: false, error: 'timeout of 5ms exceeded' },
    ],
  ])('%#', (failure, expected) => {
    // toEqual treats a key holding undefined like a missing one, so the 409 case passes although
    // errorData is assigned from a body without data.
    expect(handleError(failure)).toEqual(expected);
  });
});
