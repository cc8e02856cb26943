/*
 * Runs consent and reporting together against simulated services that record each call instead of
 * sending it. Consent, its generation and the remembered user live in module variables, so each
 * test calls start() for fresh modules and works with the functions it returns. The recordings are
 * shared by the tests and emptied before each one. Reports finish in the background, so a test
 * waits for settled() before it reads what the crash reporter was asked.
 */
import { simulatedTelemetry } from '@/platform/simulated/telemetry';
import { simulated } from '@/platform/testing';

const { crash, monitor } = simulatedTelemetry;
const { entries, controls } = simulated.keyValue;

/** A new process whose reports are recorded instead of sent. */
function start(dsn = ' https://key@monitor.example/1 ') {
  // Must come before the requires below: it empties the module registry, so they build new
  // instances. Without it a consent given in one test would still hold in the next.
  jest.resetModules();
  jest.doMock('@/platform/keyValueStore', () => ({ keyValueStore: simulated.keyValue.api }));
  jest.doMock('@/platform/crashReporter', () => ({ crashReporter: simulatedTelemetry.crashReporter }));
  jest.doMock('@/platform/errorMonitor', () => ({ errorMonitor: simulatedTelemetry.errorMonitor }));
  const { BUILD_ENV }: typeof import('./config') = jest.requireActual('./config');
  // The reporting module reads this same object whenever it needs the address, so setting it here
  // is enough. The default has a space at each end to show that the address is trimmed.
  BUILD_ENV.SENTRY_DSN = dsn;
  const consent: typeof import('./telemetryConsent') = jest.requireActual('./telemetryConsent');
  const reporting: typeof import('./crashReporting') = jest.requireActual('./crashReporting');
  return { ...consent, ...reporting };
}

/**
 * Promise callbacks run before a setImmediate callback, so a crash report that nobody awaits has
 * gone through its pending steps by then.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve));
const asked = ({ calls }: typeof crash) => calls.map(({ operation }) => operation);

beforeEach(() => {
  crash.reset();
  monitor.reset();
});

describe('consent', () => {
  // Consent needs both: disclosure "3" and a choice of exactly "true". An older disclosure,
  // another spelling or no disclosure reads as no.
  test.each([
    ['3', 'true', true],
    ['2', 'true', false],
    ['3', 'TRUE', false],
    [null, 'true', false],
  ])('disclosure %j and choice %j read %s', async (disclosure, choice, expected) => {
    if (disclosure) entries.set('@corvath:vpn_privacy_disclosure', disclosure);
    entries.set('@settings:analytics', choice);
    const { hydrateTelemetryConsent, isTelemetryEnabled } = start();
    // Until the stored values have been read, telemetry counts as off, even where they say yes.
    expect(isTelemetryEnabled()).toBe(false);
    expect(await hydrateTelemetryConsent()).toBe(expected);
    expect(isTelemetryEnabled()).toBe(expected);
  });

  test('a choice made during the first read wins over it', async () => {
    const { acceptPrivacyDisclosure, hydrateTelemetryConsent, setTelemetryConsent } = start();
    await acceptPrivacyDisclosure(true);
    // Left pending on purpose, so that the refusal below falls into the middle of the read. The
    // store said yes just before, so a false result can only come from the newer choice.
    const first = hydrateTelemetryConsent();
    void setTelemetryConsent(false);
    expect(await first).toBe(false);
  });

  test('takes effect at once, tells everybody, and tidies up behind', async () => {
    const { setTelemetryConsent, onTelemetryConsentChange, getTelemetryGeneration } = start();
    const heard: boolean[] = [];
    // Subscribed ahead of the recording listener: if its error stopped the round, nothing would be
    // heard.
    onTelemetryConsentChange(() => {
      throw new Error('listener');
    });
    onTelemetryConsentChange((enabled) => heard.push(enabled));
    const before = getTelemetryGeneration();
    // Not awaited, so the second choice is made while the first is still being carried out. Both
    // count in the generation and both are heard.
    void setTelemetryConsent(true);
    await setTelemetryConsent(false);
    expect(getTelemetryGeneration()).toBe(before + 2);
    expect(heard).toEqual([true, false]);
    const step = ['setCollectionEnabled', 'deleteUnsentReports', 'setUserId'];
    // Two choices give two full rounds of the same three steps, in this order, although the first
    // was overtaken at once.
    expect(asked(crash)).toEqual([...step, ...step]);
  });

  test('a choice that can’t be stored is not accepted', async () => {
    const { acceptPrivacyDisclosure, hasAcceptedPrivacyDisclosure } = start();
    controls.failNext('setItem');
    await expect(acceptPrivacyDisclosure(true)).rejects.toThrow();
    expect(await hasAcceptedPrivacyDisclosure()).toBe(false);
  });
});

describe('reports', () => {
  test('need consent', async () => {
    const { addBreadcrumb, captureError, captureMessage, setUser } = start();
    addBreadcrumb({ category: 'vpn', message: 'x' });
    captureError(new Error('x'));
    captureMessage('x');
    setUser('7');
    await settled();
    expect([...crash.calls, ...monitor.calls]).toEqual([]);
  });

  test('reach both services scrubbed', async () => {
    const { addBreadcrumb, captureError, captureMessage, setUser, setTelemetryConsent } = start();
    await setTelemetryConsent(true);
    // Drops what the consent itself asked of the crash reporter, so that the lines below come from
    // the reports alone.
    crash.reset();
    // One value for each case of the log line: a number stays, an empty text is left out, a token
    // is redacted by its name, and an object is written as JSON.
    const data = { attempts: 2, none: '', token: 'abc', nested: { a: 1 } };
    addBreadcrumb({ category: 'pay', message: 'to jo@example.org', data });
    // An empty context is still a context, so it gives the bare line "context:"; leaving the
    // argument out would give none.
    captureError('code 123456', {});
    // The monitor is handed only warning, error or info, so "fatal" arrives there as "info".
    captureMessage('odd state', { at: 3 }, 'fatal');
    setUser('');
    await settled();
    expect(crash.calls.filter(({ operation }) => operation === 'log').map(({ args }) => args[0])).toEqual([
      '[info] pay: to [EMAIL] attempts=2 token=[REDACTED] nested={"a":1}',
      'context:',
      'odd state: at=3',
    ]);
    const recorded = crash.calls.filter(({ operation }) => operation === 'recordError');
    // A message is recorded as an error whose name and text are both the message, hence the
    // doubling in "odd state: odd state".
    expect(recorded.map(({ args }) => String(args[0]))).toEqual([
      'Error: code [REDACTED]',
      'odd state: odd state',
    ]);
    expect(asked(crash).filter((name) => name === 'sendUnsentReports')).toHaveLength(2);
    // Skips the breadcrumb and the first error. An empty user id reaches the monitor as null,
    // which names nobody.
    expect(monitor.calls.slice(2)).toEqual([
      { operation: 'captureMessage', args: ['odd state', 'info', { at: 3 }] },
      { operation: 'setUser', args: [null] },
    ]);
  });

  test('name the user who was there before the consent, and nobody after the sign-out', async () => {
    const { setTelemetryConsent, setUser } = start();
    // Nothing is sent yet; the id is only remembered, and the listener for consent changes sends
    // it once consent is given.
    setUser('7');
    await setTelemetryConsent(true);
    await setTelemetryConsent(false);
    setUser(null);
    await setTelemetryConsent(true);
    const named = [...monitor.calls, ...crash.calls].filter(({ operation }) => /^setUser/.test(operation));
    // The monitor's calls stand first, so one "7" is its own and the other the crash reporter's. A
    // further "7" would mean that the last consent had named a user who was already signed out.
    expect(named.map(({ args }) => args[0])).toEqual(['7', '7', '']);
  });

  test('are dropped when consent goes before they are recorded, deleted when it goes after', async () => {
    const { captureError, setTelemetryConsent } = start();
    await setTelemetryConsent(true);
    captureError(new Error('early'));
    // The report is still waiting for the native side of the consent when this choice changes the
    // generation, so it gives up before recording.
    await setTelemetryConsent(false);
    await settled();
    expect(asked(crash)).not.toContain('recordError');

    await setTelemetryConsent(true);
    crash.reset();
    // setImmediate stays real because settled() depends on it; the delay of 20 ms below runs on
    // the fake clock.
    jest.useFakeTimers({ doNotFake: ['setImmediate'] });
    crash.delayNext('recordError', 20);
    captureError(new Error('late'));
    // Lets the report get as far as recordError, which then hangs until the clock is moved.
    await settled();
    await setTelemetryConsent(false);
    // Removes the calls made by the withdrawal itself, so the one deletion expected below is that
    // of the late report.
    crash.calls.length = 0;
    await jest.advanceTimersByTimeAsync(20);
    expect(asked(crash)).toEqual(['deleteUnsentReports']);
    jest.useRealTimers();
  });

  test('never throw, whatever a service does', async () => {
    const { captureError, setTelemetryConsent } = start();
    await setTelemetryConsent(true);
    crash.failNext('recordError');
    const hostile = {
      get message(): string {
        throw new Error('x');
      },
    };
    // The prototype makes the object pass for an Error while reading its message throws, which
    // tests the synchronous part. The failing recordError tests the part that runs in the
    // background.
    expect(() => captureError(Object.setPrototypeOf(hostile, Error.prototype))).not.toThrow();
    expect(() => captureError(new Error('x'))).not.toThrow();
    await settled();
  });
});

describe('error monitoring', () => {
  test('starts once for each consent, and refuses what belongs to an earlier one', async () => {
    const { initSentry, setTelemetryConsent } = start();
    await setTelemetryConsent(true);
    // Calls made at the same time share one run; the later call finds its generation already
    // started. Three calls therefore give one start.
    const [client] = await Promise.all([initSentry(), initSentry()]);
    expect(client).toBeDefined();
    await initSentry();
    expect(asked(monitor)).toEqual(['start']);
    const first = simulatedTelemetry.monitorOptions()!;
    expect(first).toMatchObject({
      dsn: 'https://key@monitor.example/1',
      environment: 'production',
      release: expect.stringMatching(/^corvath-mobile@\d+\.\d+\.\d+\+0$/),
      dist: 'android',
    });
    expect(first.isAllowed()).toBe(true);

    await setTelemetryConsent(false);
    expect(await initSentry()).toBeUndefined();
    await setTelemetryConsent(true);
    await initSentry();
    expect(asked(monitor)).toEqual(['start', 'stop', 'start']);
    // Consent is on again, but the generation has moved on by two, so the options of the first
    // start stay refused for good.
    expect(first.isAllowed()).toBe(false);
    expect(simulatedTelemetry.monitorOptions()!.isAllowed()).toBe(true);
  });

  test('tries again after a failed start, and never without an address', async () => {
    const { initSentry, setTelemetryConsent } = start();
    await setTelemetryConsent(true);
    // The generation is noted only after start() returns, so a start that throws leaves the next
    // call free to try again.
    jest.spyOn(simulatedTelemetry.errorMonitor, 'start').mockImplementationOnce(() => {
      throw new Error('no network module');
    });
    await expect(initSentry()).rejects.toThrow('no network module');
    expect(await initSentry()).toBeDefined();
    // Blank text is trimmed to nothing and counts as no address, even with consent given.
    const without = start('  ');
    await without.setTelemetryConsent(true);
    expect(await without.initSentry()).toBeUndefined();
  });
});
