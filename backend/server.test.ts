/*
 * Drives a running backend over HTTP as a client would, and reaches into its state for what a
 * client can't arrange, such as expired tokens or a broken origin. One instance, started before
 * the first test, serves all of them but the restart test, which starts two of its own. Accounts
 * and control settings therefore carry over from test to test, and a test that breaks an origin
 * has to mend it.
 */
import { mkdir, mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import timers from 'node:timers/promises';
import { create } from 'axios';

import { RunningBackend, startBackend } from './server';
import { expireAccessTokens } from './sessions';
import { SWITCHES } from './switches';

let backend: RunningBackend;
/**
 * Error statuses come back as plain answers instead of exceptions, so tests can compare them.
 * Redirects aren't followed either.
 */
const http = create({ validateStatus: () => true, maxRedirects: 0 });
const API = '/api/mobile/v1';

beforeAll(async () => {
  const folder = await mkdtemp(join(tmpdir(), 'corvath-'));
  const staticDir = join(folder, 'web');
  await mkdir(staticDir);
  // Lies beside the served folder, not in it: the last test asks for it through an encoded parent
  // path.
  await writeFile(join(folder, 'secret.txt'), 'secret');
  await writeFile(join(staticDir, 'index.html'), '<title>app</title>');
  await writeFile(join(staticDir, 'main.js'), 'start()');
  backend = await startBackend({ staticDir });
});
afterAll(() => backend.close());

async function register(installationId = 'phone-1') {
  const { data } = await http.post(`${backend.url}${API}/devices/register/`, { device_key: installationId });
  return data.data as { accessToken: string; refreshToken: string };
}

/**
 * A timeout of 0 means no limit in axios; only the test of the silent origin sets one.
 */
const me = (token: string, origin = backend.url, timeout = 0) =>
  http.get(`${origin}${API}/me/`, { headers: { authorization: `Bearer ${token}` }, timeout });

const refresh = async (refreshToken: string) => {
  const { status, data } = await http.post(`${backend.url}${API}/auth/refresh/`, { refreshToken });
  // Spreading a missing data object adds nothing, so an answer without data leaves just the
  // status.
  return { status, ...data.data } as { status: number; accessToken: string; refreshToken: string };
};

test('both origins know the same accounts, and each fails on its own', async () => {
  const { accessToken } = await register();
  const { origins } = backend.state.control;
  expect((await me(accessToken, backend.fallbackUrl)).status).toBe(200);

  origins.primary = 'failing';
  expect((await me(accessToken)).status).toBe(503);
  expect((await me(accessToken, backend.fallbackUrl)).status).toBe(200);
  origins.primary = 'silent';
  // A silent origin sends nothing at all, so the client has to give up first: after 100 ms axios
  // rejects with this code.
  await expect(me(accessToken, backend.url, 100)).rejects.toMatchObject({ code: 'ECONNABORTED' });
  // The developer's page lies outside the API prefix and still answers, so a silent origin can be
  // switched back.
  expect((await http.get(`${backend.url}/dev/`)).status).toBe(200);
  origins.primary = 'slow';
  const answers: string[] = [];
  // Replaces one wait of the slow origin: instead of 7000 ms passing, a request to the fallback
  // runs to its end while the primary is held back. The order of the answers then proves that
  // slowness on one origin doesn't delay the other, without the test itself being slow.
  const wait = jest.spyOn(timers, 'setTimeout').mockImplementationOnce(async () => {
    await me(accessToken, backend.fallbackUrl);
    answers.push('fallback');
  });
  expect((await me(accessToken)).status).toBe(200);
  answers.push('primary');
  expect(wait).toHaveBeenCalledWith(backend.state.control.slowMs);
  expect(answers).toEqual(['fallback', 'primary']);
  origins.primary = 'ok';
});

test('tokens expire and refresh; the refresh token before stays good for a moment', async () => {
  const first = await register();
  expireAccessTokens(backend.state);
  expect((await me(first.accessToken)).status).toBe(401);

  const second = await refresh(first.refreshToken);
  expect((await me(second.accessToken)).status).toBe(200);
  // The first token is now the session's previous one, within its 60 s of grace. Repeating it
  // gives the current refresh token again rather than a third one.
  expect(await refresh(first.refreshToken)).toMatchObject({ status: 200, refreshToken: second.refreshToken });
  // The grace is read when a token is replaced, so this must come before the next refresh. With -1
  // the replaced token's time ended a second ago, and using it again is refused at once.
  backend.state.control.refreshGraceSeconds = -1;
  const third = await refresh(second.refreshToken);
  expect((await refresh(second.refreshToken)).status).toBe(401);
  // Refuses even the newest token, which would be good otherwise.
  backend.state.control.refuseRefresh = true;
  expect((await refresh(third.refreshToken)).status).toBe(401);
  backend.state.control.refuseRefresh = false;
});

test('a fault of its own is printed', async () => {
  const print = jest.spyOn(console, 'error').mockImplementation(() => undefined);
  const { accessToken } = await register();
  // Throws once from inside the backend's own work. It isn't a Refusal and has no status code, so
  // the error handler must answer 500 and print it; the silenced console.error catches that.
  jest.spyOn(backend.state.accounts, 'get').mockImplementationOnce(() => {
    throw new Error('a bug');
  });
  expect((await me(accessToken)).status).toBe(500);
  expect(print).toHaveBeenCalledWith(expect.any(String), expect.objectContaining({ message: 'a bug' }));
  print.mockRestore();
});

test('every switch can be turned from outside', async () => {
  await register();
  for (const name of Object.keys(SWITCHES)) {
    // The name is compared along with the status so that a failure shows which switch it was.
    expect([name, (await http.post(`${backend.url}/dev/switch/${name}`)).status]).toEqual([name, 200]);
  }
  // Every object inherits toString, so a plain lookup by name would find something here; just the
  // table's own names may count.
  expect((await http.post(`${backend.url}/dev/switch/toString`)).status).toBe(404);
  await http.post(`${backend.url}/dev/reset`);
  expect((await http.get(`${backend.url}/dev/state`)).data.data.accounts).toEqual([]);
});

test('pages of the web reach the service, not the switches', async () => {
  const statusFor = async (method: string, path: string, origin: string) =>
    (await http.request({ method, url: backend.url + path, headers: { origin } })).status;
  expect(await statusFor('GET', `${API}/plans/`, 'https://evil.example')).toBe(200);
  expect(await statusFor('GET', '/dev/state', 'https://evil.example')).toBe(403);
  // Browsers send the word null as the origin of pages without one, such as sandboxed frames. It
  // must not pass for a missing header.
  expect(await statusFor('POST', '/dev/switch/faults-clear', 'null')).toBe(403);
  expect(await statusFor('POST', '/dev/switch/faults-clear', 'http://localhost:8082')).toBe(200);
});

test('a restart signs nobody out, and leaves the switches behind', async () => {
  const stateFile = join(await mkdtemp(join(tmpdir(), 'corvath-')), 'backend.state');
  const before = await startBackend({ stateFile });
  const registered = await http.post(`${before.url}${API}/devices/register/`, { device_key: 'phone-1' });
  const { accessToken, guest_id } = registered.data.data;
  // Control settings aren't saved. Were this one restored, the request after the restart would get
  // 503 instead of the account.
  before.state.control.origins.primary = 'failing';
  // Closing writes the state for the last time, so it must be finished before the second backend
  // reads the file.
  await before.close();

  const after = await startBackend({ stateFile });
  expect((await me(accessToken, after.url)).data.data.user.id).toBe(guest_id);
  await after.close();
});

test('a free guest may connect, with new traffic in each period', async () => {
  const { accessToken } = await register('phone-free');
  // A Map keeps the order of insertion, so the last account is the one just registered.
  const [account] = [...backend.state.accounts.values()].slice(-1);
  // All traffic is used up and the period ends now. The next request must therefore count from 0
  // again and name a later reset.
  Object.assign(account!.plan, {
    trafficUsedBytes: account!.plan.trafficLimitBytes,
    trafficResetAt: new Date().toISOString(),
  });
  const { entitlements } = (await me(accessToken)).data.data;
  expect(entitlements).toMatchObject({ status: 'free', can_connect: true, traffic_used_bytes: 0 });
  expect(Date.parse(entitlements.traffic_reset_at)).toBeGreaterThan(Date.now());
});

test('each device of another client has a link of its own, which ends with the device', async () => {
  const { accessToken } = await register('phone-with-links');
  await http.post(`${backend.url}/dev/switch/plan-paid`);
  const [account] = [...backend.state.accounts.values()].slice(-1);
  const headers = { authorization: `Bearer ${accessToken}` };
  const add = async () => {
    const { data } = await http.post(`${backend.url}${API}/web/devices/`, { platform: 'ios' }, { headers });
    return data.data.connect.manual.subscription_url as string;
  };
  const links = [await add(), await add()];
  const answers = () => Promise.all(links.map(async (link) => (await http.get(link)).status));
  expect(await answers()).toEqual([200, 200]);
  // Removes the last device but one, which is the first of the two just added. Its link stops
  // working while the second stays good.
  account!.devices.splice(-2, 1);
  expect(await answers()).toEqual([404, 200]);
});

test('serves the application beside the backend, and nothing outside its folder', async () => {
  // A path without an extension gets the page, one with an extension and no file gets 404. The
  // slash in the parent path is encoded because the client would otherwise resolve the dots itself
  // and never send them. Unknown API paths answer in JSON, not with the page.
  const pages: [string, number, unknown][] = [
    ['/', 200, '<title>app</title>'],
    ['/devices/add', 200, '<title>app</title>'],
    ['/main.js', 200, 'start()'],
    ['/missing.js', 404, 'not found'],
    ['/..%2fsecret.txt', 404, 'not found'],
    [`${API}/unknown/`, 404, { success: false, error_code: 'not_found' }],
  ];
  for (const [path, status, content] of pages) {
    expect(await http.get(backend.url + path)).toMatchObject({ status, data: content });
  }
});
