/*
 * Plays the engagement schedule through on a clock that the tests move by hand. `stage` builds a
 * schedule with mocked services, `enter` signs somebody in, and `wait` runs the timers that fall
 * due and lets answers arrive. What covers the application is read from `schedule.onShow`, while
 * cards, banners and toasts are read from the surfaces module, which is shared by all stages.
 */
import { normalizeInAppMessage, type InAppMessage } from '../inAppMessages';
import { createEngagementSchedule, type EngagementServices } from './schedule';
import { clearInAppSurface, getInAppSurface } from './surfaces';
import { normalizeSurvey } from './surveys';
import type { Clock } from './timers';

const survey = (key: string) =>
  normalizeSurvey({ key, schema: { steps: [{ id: 'a', title: 'How is it?', type: 'rating_5' }] } })!;
/**
 * The key is the surface unless given, so a second message for one surface needs a key of its own.
 */
const message = (surface: string, key = surface) =>
  normalizeInAppMessage({ key, surface, content: { title: key } })!;
/**
 * `setImmediate` comes after the pending promise callbacks, so a chain of service calls that have
 * their answers is through by then.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve));

/** The schedule with a user, a connection and a service that the test plays. */
function stage() {
  // Further from the initial `lastCheckAt` of 0 than the 45 seconds within which a return leads to
  // no check.
  let now = 1_000_000;
  const jobs = new Set<{ at: number; work: () => void }>();
  const clock: Clock = {
    now: () => now,
    after(ms, work) {
      const job = { at: now + ms, work };
      jobs.add(job);
      return () => jobs.delete(job);
    },
  };
  // Runs the jobs due within the span in order of time. The next one is looked up anew in each
  // pass, because a job may set or cancel others, and the clock stands at the job's own time while
  // it works, so a delay set there counts from that moment. `wait(0)` lets answers arrive without
  // moving the clock.
  const wait = async (ms: number) => {
    const end = now + ms;
    for (;;) {
      const [next] = [...jobs].filter(({ at }) => at <= end).sort((a, b) => a.at - b.at);
      if (!next) break;
      jobs.delete(next);
      now = next.at;
      next.work();
      await settled();
    }
    now = end;
    await settled();
  };

  const offered = { surveys: [] as string[], messages: [] as InAppMessage[] };
  const state = { vpnBusy: false, userBusy: false, inForeground: true };
  let tellConnection: (isConnected: boolean) => void = () => undefined;
  let tellReturn: () => void = () => undefined;
  // The mocks read `offered` when they are called, so a test can change the offer between two
  // checks.
  const services = {
    fetchActiveSurvey: jest.fn(async () => (offered.surveys[0] ? survey(offered.surveys[0]) : null)),
    fetchSurveyByKey: jest.fn(async (key: string) => survey(key)),
    fetchInAppMessages: jest.fn(async () => offered.messages),
    fetchInAppMessageByKey: jest.fn(async (key: string) => message('inline_banner', key)),
    requestStoreReview: jest.fn(async () => true),
    isVpnBusy: () => state.vpnBusy,
    isUserBusy: () => state.userBusy,
    isInForeground: () => state.inForeground,
    followConnection(listener) {
      tellConnection = listener;
      // The schedule is told the state in force at once, as `followConnection` promises.
      listener(false);
      return () => undefined;
    },
    followReturns(listener) {
      tellReturn = listener;
      return () => undefined;
    },
  } satisfies EngagementServices;
  const schedule = createEngagementSchedule(services, clock);
  // The session begins before the run and also ends before it.
  const enter = () => {
    const [leave, stop] = [schedule.enterSession(), schedule.run()];
    return () => {
      leave();
      stop();
    };
  };
  return {
    schedule,
    services,
    state,
    offered,
    wait,
    enter,
    connect: () => tellConnection(true),
    disconnect: () => tellConnection(false),
    comeBack: () => tellReturn(),
    onShow: () => schedule.onShow.get()?.key,
    // The mock is declared without parameters, so the cast is needed to read the event that each
    // check passed.
    checks: () => services.fetchActiveSurvey.mock.calls as unknown as [string][],
  };
}

/** The next answer of a service call waits until the result is called. */
function hold<T>(call: jest.Mock<Promise<T>>): (answer: T) => void {
  // Replaced when the service is called. An answer given before that call is lost, and the promise
  // then stays open.
  let release: (answer: T) => void = () => undefined;
  call.mockImplementationOnce(() => new Promise((resolve) => (release = resolve)));
  // Looks `release` up late; returning it directly would hand out the empty function.
  return (answer) => release(answer);
}

test('the service is asked soon after the sign-in, each minute in the foreground, after a connect and a return', async () => {
  const { enter, wait, checks, connect, disconnect, comeBack, state } = stage();
  const leave = enter();
  // One millisecond short of the first check at 4000.
  await wait(3999);
  expect(checks()).toHaveLength(0);
  await wait(1);
  expect(checks()).toEqual([['app_opened']]);
  connect();
  // Told twice, but only a change from disconnected to connected sets a timer.
  connect();
  await wait(2500);
  expect(checks()).toEqual([['app_opened'], ['vpn_connected']]);
  // The last check has just been made, so a return adds none within 45 seconds.
  comeBack();
  expect(checks()).toHaveLength(2);
  state.inForeground = false;
  disconnect();
  // The periodic timer fires in this span, but makes no check in the background.
  await wait(60_000);
  expect(checks()).toHaveLength(2);
  // 60 seconds after the last check a return leads to one, whatever `isInForeground` says.
  comeBack();
  expect(checks()).toHaveLength(3);
  state.inForeground = true;
  await wait(60_000);
  expect(checks()).toHaveLength(4);
  // Leaving cancels all timers, the periodic one included.
  leave();
  await wait(600_000);
  expect(checks()).toHaveLength(4);
});

test.each(['vpnBusy', 'userBusy'] as const)(
  'a check waits while %s, and is dropped in the end',
  async (busy) => {
    const { enter, wait, checks, onShow, state, offered } = stage();
    offered.surveys = ['a'];
    // Keeps the periodic checks out, so that the deferred one is counted alone.
    state.inForeground = false;
    state[busy] = true;
    enter();
    // The check due at 4000 is put off three times by 20 seconds, to 24,000, 44,000 and 64,000.
    // This stops a millisecond before the last attempt.
    await wait(4000 + 59_999);
    state[busy] = false;
    await wait(1);
    expect(checks()).toHaveLength(1);
    expect(onShow()).toBe('a');

    const late = stage();
    late.state.inForeground = false;
    late.state[busy] = true;
    late.enter();
    // Still busy at 64,000 with no deferral left, so the check is given up.
    await late.wait(4000 + 60_000);
    late.state[busy] = false;
    await late.wait(60_000);
    expect(late.checks()).toHaveLength(0);
  },
);

test('an answer that arrives while the tunnel is being set up waits for its turn', async () => {
  const { enter, wait, services, state, onShow, offered } = stage();
  const answer = hold(services.fetchActiveSurvey);
  enter();
  await wait(4000);
  state.vpnBusy = true;
  answer(survey('a'));
  await wait(100);
  expect(onShow()).toBeUndefined();
  state.vpnBusy = false;
  // The first answer isn't kept. The deferred check asks the service anew, so the survey has to be
  // on offer again.
  offered.surveys = ['a'];
  await wait(20_000);
  expect(onShow()).toBe('a');
});

test('a closed survey gives way to the messages, one window after another', async () => {
  const { enter, wait, schedule, offered, onShow, services } = stage();
  offered.surveys = ['a'];
  offered.messages = [
    message('toast'),
    message('home_card'),
    message('bottom_sheet'),
    message('fullscreen'),
    message('home_card', 'second card'),
  ];
  const leave = enter();
  await wait(4000);
  expect(onShow()).toBe('a');
  // Closing without an answer counts as dismissed too: the service still offers "a", but the next
  // check passes it over and goes on to the messages.
  schedule.finishSurvey(survey('a'), { completed: false, positive: false });
  await wait(1500);
  expect(onShow()).toBe('bottom_sheet');
  // Of two cards for one surface the first is shown.
  expect(getInAppSurface('home_card')?.key).toBe('home_card');
  // Below the sheet nobody would see it.
  expect(getInAppSurface('toast')).toBeNull();
  // Periodic checks go on, but end before asking the service while a window is open.
  await wait(120_000);
  expect(services.fetchInAppMessages).toHaveBeenCalledTimes(1);
  schedule.finishMessage(message('bottom_sheet'));
  await wait(1500);
  expect(onShow()).toBe('fullscreen');
  schedule.finishMessage(message('fullscreen'));
  await wait(1500);
  expect(onShow()).toBeUndefined();
  // With no window left to open, the toast gets its turn.
  expect(getInAppSurface('toast')?.key).toBe('toast');

  leave();
  expect(getInAppSurface('home_card')).toBeNull();
  // The end of the session forgot what was dismissed, so "a" may be shown again.
  enter();
  await wait(4000);
  expect(onShow()).toBe('a');
});

test('a request is served at once, and a late answer takes nothing from the user', async () => {
  const { enter, wait, schedule, services, state, onShow, offered } = stage();
  // Without a session a request has no effect.
  await schedule.request({ kind: 'survey', key: 'nobody is there' });
  expect(onShow()).toBeUndefined();
  enter();
  const answer = hold(services.fetchActiveSurvey);
  await wait(4000);
  state.vpnBusy = true;
  // Shown although the tunnel is busy, since this request can't wait.
  await schedule.request({ kind: 'in_app', key: 'banner' });
  expect(schedule.onShow.get()).toMatchObject({ kind: 'in_app', key: 'banner' });
  await schedule.request({ kind: 'survey', key: 'asked for' });
  expect(onShow()).toBe('asked for');
  // The check finds a window open when its answer arrives, and drops the survey.
  answer(survey('late'));
  await wait(0);
  expect(onShow()).toBe('asked for');
  // The window that the request replaced.
  schedule.finishMessage(message('inline_banner', 'banner'));
  expect(onShow()).toBe('asked for');

  // An unknown key leaves the open survey in place.
  services.fetchSurveyByKey.mockResolvedValueOnce(null as never);
  await schedule.request({ kind: 'survey', key: 'unknown' });
  expect(onShow()).toBe('asked for');
  schedule.finishSurvey(survey('asked for'), { completed: true, positive: false });
  state.vpnBusy = false;
  offered.surveys = ['asked for'];
  await wait(1500);
  expect(onShow()).toBeUndefined();
  // A direct request ignores the dismissal that held back the same survey in the check before.
  await schedule.request({ kind: 'survey', key: 'asked for' });
  expect(onShow()).toBe('asked for');
});

test('a survey that a push message asks for waits until the user has time', async () => {
  const { enter, wait, schedule, state, onShow, offered } = stage();
  enter();
  await wait(4000);
  state.userBusy = true;
  await schedule.request({ kind: 'survey', key: 'week', canWait: true });
  // The request at 4000 was put off by 20 seconds, so it is tried again at 24,000, a second after
  // this.
  await wait(19_000);
  expect(onShow()).toBeUndefined();
  state.userBusy = false;
  await wait(1000);
  expect(onShow()).toBe('week');

  // Nor does it take the place of what the user reads.
  await schedule.request({ kind: 'survey', key: 'month', canWait: true });
  await wait(0);
  expect(onShow()).toBe('week');
  offered.surveys = ['week'];
  schedule.finishSurvey(survey('week'), { completed: true, positive: false });
  await wait(1500);
  expect(onShow()).toBe('month');
  schedule.finishSurvey(survey('month'), { completed: true, positive: false });
  await wait(1500);
  expect(onShow()).toBeUndefined();
  // "month" was dismissed a moment ago; asking again lifts that.
  await schedule.request({ kind: 'survey', key: 'month', canWait: true });
  await wait(0);
  expect(onShow()).toBe('month');

  // Asked for while it was open already, it doesn't keep back the next one.
  await schedule.request({ kind: 'survey', key: 'month', canWait: true });
  offered.surveys = ['year'];
  schedule.finishSurvey(survey('month'), { completed: true, positive: false });
  await wait(1500);
  expect(onShow()).toBe('year');
});

test('a survey that had to give way to a request comes back, with what was typed in it', async () => {
  const { enter, wait, schedule, services, onShow, offered } = stage();
  offered.surveys = ['a'];
  const leave = enter();
  await wait(4000);
  const interrupted = schedule.onShow.get();
  // The service counts it as shown.
  offered.surveys = [];
  await schedule.request({ kind: 'in_app', key: 'banner' });
  schedule.finishMessage(message('inline_banner', 'banner'));
  await wait(1500);
  // Taken from memory, since the service offers nothing now. The wrapping object is new, hence
  // `toEqual`.
  expect(schedule.onShow.get()).toEqual(interrupted);
  schedule.finishSurvey(survey('a'), { completed: true, positive: false });
  await wait(1500);
  expect(onShow()).toBeUndefined();

  await schedule.request({ kind: 'survey', key: 'b' });
  await schedule.request({ kind: 'survey', key: 'c' });
  await schedule.request({ kind: 'survey', key: 'b' });
  // "b" and "c" were fetched once each; the second "b" is the survey that "c" had interrupted.
  expect(services.fetchSurveyByKey).toHaveBeenCalledTimes(2);
  await schedule.request({ kind: 'survey', key: 'c' });
  // "b" is waiting to come back at this point, and ends with the session.
  leave();
  enter();
  await wait(4000);
  expect(onShow()).toBeUndefined();
});

test('what was on its way for one account is not shown to the next', async () => {
  const { enter, wait, schedule, services, onShow } = stage();
  const leave = enter();
  const checked = hold(services.fetchActiveSurvey);
  const requested = hold(services.fetchSurveyByKey);
  await wait(4000);
  // Not awaited, because its answer is held until the next session has begun.
  void schedule.request({ kind: 'survey', key: 'b' });
  leave();
  enter();
  // Somebody is signed in again, so the schedule has to tell the sessions and runs apart, not just
  // see that there is one.
  checked(survey('a'));
  requested(survey('b'));
  await wait(0);
  expect(onShow()).toBeUndefined();
});

test('a card that was closed while a check was on its way stays closed', async () => {
  const { enter, wait, services, offered } = stage();
  offered.messages = [message('home_card'), message('inline_banner')];
  enter();
  await wait(4000);
  const answer = hold(services.fetchInAppMessages);
  // The periodic check at 60,000 is now waiting for its messages.
  await wait(60_000);
  // Closed after that check began, so its answer, which still contains the card, must not bring it
  // back.
  clearInAppSurface('home_card');
  answer(offered.messages);
  await wait(0);
  expect(getInAppSurface('home_card')).toBeNull();
  expect(getInAppSurface('inline_banner')).not.toBeNull();
  // Whether it comes back later is the service's decision; a failure shows nothing.
  await wait(60_000);
  // Closing a card isn't recorded as a dismissal for the session, so a check that begins later
  // shows it again.
  expect(getInAppSurface('home_card')).not.toBeNull();
  offered.messages = [];
  await wait(60_000);
  // An answer without the banner takes it away.
  expect(getInAppSurface('inline_banner')).toBeNull();
});

// The last column is the number of review requests. `completed` is false throughout, as it plays
// no part in the decision.
test.each([
  ['a happy answer leads to the store', { positive: true }, {}, 1],
  ['an unhappy one does not', { positive: false }, {}, 0],
  ['nothing is asked during a connect', { positive: true }, { vpnBusy: true }, 0],
  ['nothing is asked over a payment', { positive: true }, { userBusy: true }, 0],
])('%s', async (_name, { positive }, busy, reviews) => {
  const { enter, wait, schedule, services, state, offered } = stage();
  offered.surveys = ['a'];
  enter();
  await wait(4000);
  schedule.finishSurvey(survey('a'), { completed: false, positive });
  // The review is due 12 seconds after the survey closes.
  await wait(11_999);
  expect(services.requestStoreReview).not.toHaveBeenCalled();
  // Set in the last millisecond, since the state counts when the timer fires and not when the
  // survey is closed.
  Object.assign(state, busy);
  await wait(1);
  expect(services.requestStoreReview).toHaveBeenCalledTimes(reviews);
});
