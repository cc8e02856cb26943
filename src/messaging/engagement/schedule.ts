import { isWithinLast } from '@/tools/dates';
import { createStore, type Store } from '@/tools/store';
import type { EngagementRequest } from '../engagementRequests';
import {
  dismissalKey,
  isModal,
  withoutDismissed,
  type DismissalPrefix,
  type InAppMessage,
} from '../inAppMessages';
import { clearAllInAppMessages, setInAppMessages, watchFinishedInAppKeys } from './surfaces';
import type { SurveyOutcome } from './surveyRun';
import type { Survey } from './surveys';
import { createTimers, systemClock, type Clock } from './timers';

const FIRST_CHECK_MS = 4000;
const PERIOD_MS = 60_000;
const AFTER_CONNECT_MS = 2500;
const RETURN_AFTER_MS = 45_000;
const DEFERRAL_MS = 20_000;
const MAX_DEFERRALS = 3;
const AFTER_CLOSE_MS = 1500;
const REVIEW_MS = 12_000;

/** What leads to a check, as the service is told. */
type CheckEvent = 'app_opened' | 'vpn_connected';

/** Covers the application until the user is done with it. */
type OnShow =
  { kind: 'survey'; key: string; survey: Survey } | { kind: 'in_app'; key: string; message: InAppMessage };

export interface EngagementServices {
  fetchActiveSurvey(event: CheckEvent): Promise<Survey | null>;
  fetchSurveyByKey(key: string): Promise<Survey | null>;
  fetchInAppMessages(): Promise<InAppMessage[]>;
  fetchInAppMessageByKey(key: string): Promise<InAppMessage | null>;
  requestStoreReview(isFitting: () => boolean): Promise<unknown>;
  isVpnBusy(): boolean;
  /** The user pays, signs in or has a sheet open. */
  isUserBusy(): boolean;
  isInForeground(): boolean;
  /** Tells the state in force at once. */
  followConnection(listener: (isConnected: boolean) => void): () => void;
  followReturns(listener: () => void): () => void;
}

/** Decides when the user is asked or told something, and keeps out of the way otherwise. */
interface EngagementSchedule {
  onShow: Store<OnShow | null>;
  /** Somebody is signed in. The result forgets everything that was meant for them. */
  enterSession(): () => void;
  /** Checks run until the result is called. Within a session they may start anew. */
  run(): () => void;
  /** Somebody asked for one thing by its key: unless it can wait, it is served at once, whatever else is going on. */
  request(request: EngagementRequest): Promise<void>;
  finishSurvey(survey: Survey, outcome: SurveyOutcome): void;
  finishMessage(message: InAppMessage): void;
}

export function createEngagementSchedule(
  services: EngagementServices,
  clock: Clock = systemClock,
): EngagementSchedule {
  const onShow = createStore<OnShow | null>(null);
  const timers = createTimers(clock);
  /** What was closed in this session. */
  const dismissed = new Set<string>();
  // A new object for each session, run and request: an answer for an ended one is recognised and dropped.
  let session: object | null = null;
  let currentRun: object | null = null;
  let latestRequest: object | null = null;
  /** The survey that had to give way to a request. It comes back, since the user may have begun to type in it. */
  let interrupted: Survey | null = null;
  /** The survey that a push message asked for, until its turn has come. */
  let awaitedKey: string | null = null;
  let lastCheckAt = 0;
  let connects = 0;

  const isBusy = () => services.isVpnBusy() || (onShow.get() === null && services.isUserBusy());

  const scheduleCheck = (event: CheckEvent, deferralsLeft = MAX_DEFERRALS) => {
    timers.cancel('deferral');
    if (!isBusy()) {
      lastCheckAt = clock.now();
      void check(event, deferralsLeft);
    } else if (deferralsLeft > 0) {
      timers.set('deferral', DEFERRAL_MS, () => scheduleCheck(event, deferralsLeft - 1));
    }
  };

  const fetchAwaited = async (key: string) => {
    const survey = await services.fetchSurveyByKey(key);
    if (!survey && awaitedKey === key) awaitedKey = null;
    return survey;
  };

  const check = async (event: CheckEvent, deferralsLeft: number) => {
    const run = currentRun;
    const finishedMeanwhile = watchFinishedInAppKeys();
    // A late answer must not replace what the user is reading or filling in.
    const isOver = () => currentRun !== run || onShow.get() !== null;
    if (!run || isOver()) return;

    const awaited = interrupted ?? (awaitedKey ? await fetchAwaited(awaitedKey) : null);
    const survey = awaited ?? (await services.fetchActiveSurvey(event));
    if (isOver()) return;
    if (survey && !dismissed.has(dismissalKey('survey', survey.key))) {
      if (isBusy()) return scheduleCheck(event, deferralsLeft);
      interrupted = null;
      return onShow.set({ kind: 'survey', key: survey.key, survey });
    }

    const answer = await services.fetchInAppMessages();
    if (isOver()) return;
    if (isBusy()) return scheduleCheck(event, deferralsLeft);
    const finished = finishedMeanwhile();
    const open = withoutDismissed(answer, dismissed, 'in_app').filter(({ key }) => !finished.includes(key));
    const message = open.find(isModal);
    // A toast would run out unseen below the window; the next check brings it back.
    setInAppMessages(open.filter((one) => !isModal(one) && !(message && one.surface === 'toast')));
    if (message) onShow.set({ kind: 'in_app', key: message.key, message });
  };

  const finish = (kind: DismissalPrefix, key: string) => {
    const current = onShow.get();
    if (current?.kind !== kind || current.key !== key) return false;
    dismissed.add(dismissalKey(kind, key));
    if (kind === 'survey') {
      if (interrupted?.key === key) interrupted = null;
      if (awaitedKey === key) awaitedKey = null;
    }
    onShow.set(null);
    timers.set('after close', AFTER_CLOSE_MS, () => scheduleCheck('app_opened'));
    return true;
  };

  const checkPeriodically = () => {
    timers.set('period', PERIOD_MS, () => {
      checkPeriodically();
      if (services.isInForeground()) scheduleCheck('app_opened');
    });
  };

  return {
    onShow,
    enterSession() {
      session = {};
      return () => {
        session = null;
        interrupted = null;
        awaitedKey = null;
        onShow.set(null);
        clearAllInAppMessages();
        dismissed.clear();
      };
    },
    run() {
      currentRun = {};
      timers.set('first', FIRST_CHECK_MS, () => scheduleCheck('app_opened'));
      checkPeriodically();
      let wasConnected = false;
      const unfollowConnection = services.followConnection((isConnected) => {
        if (isConnected && !wasConnected) {
          timers.set(`connect ${(connects += 1)}`, AFTER_CONNECT_MS, () => scheduleCheck('vpn_connected'));
        }
        wasConnected = isConnected;
      });
      const unfollowReturns = services.followReturns(() => {
        if (!isWithinLast(RETURN_AFTER_MS, lastCheckAt, clock.now())) scheduleCheck('app_opened');
      });
      return () => {
        currentRun = null;
        unfollowConnection();
        unfollowReturns();
        timers.cancelAll();
      };
    },
    async request({ kind, key, canWait }) {
      if (session && canWait && kind === 'survey') {
        awaitedKey = key;
        // The user may have closed this survey before, but has opened a message about it since.
        dismissed.delete(dismissalKey(kind, key));
        return scheduleCheck('app_opened');
      }
      const [own, request] = [session, (latestRequest = {})];
      if (!own) return;
      const isOver = () => session !== own || latestRequest !== request;
      const show = (next: OnShow) => {
        const current = onShow.get();
        if (current?.kind === 'survey' && current.key !== next.key) interrupted = current.survey;
        onShow.set(next);
      };
      if (kind === 'survey') {
        const survey = interrupted?.key === key ? interrupted : await services.fetchSurveyByKey(key);
        if (survey && !isOver()) show({ kind: 'survey', key: survey.key, survey });
      } else {
        const message = await services.fetchInAppMessageByKey(key);
        if (message && !isOver()) show({ kind: 'in_app', key: message.key, message });
      }
    },
    finishSurvey({ key }, { positive }) {
      if (!finish('survey', key) || !positive) return;
      const isFitting = () => onShow.get() === null && !isBusy();
      timers.set('review', REVIEW_MS, () => {
        if (isFitting()) void services.requestStoreReview(isFitting);
      });
    },
    finishMessage: ({ key }) => void finish('in_app', key),
  };
}
