/*
 * Checks surveys from the service's raw JSON to the end of a run: which questions are kept, which
 * one follows, what counts as positive, and how answers are sent. The pure functions get handmade
 * steps, while the longest test plays a whole survey against the test backend. The last tests
 * drive a run by hand to see when its listener is told.
 */
import { backendForTests, signInAsGuest } from '@/api/testBackend';
import { until } from '@/tools/testUntil';
import { createSurveyRun, type SurveyOutcome } from './surveyRun';
import {
  fetchActiveSurvey,
  fetchSurveyByKey,
  isPositiveOutcome,
  nextStepIndex,
  normalizeSurvey,
  type SurveyStep,
} from './surveys';

const backend = backendForTests();
const step = (id: string, type: string, more: object = {}) =>
  ({ id, type, title: `${id}?`, ...more }) as SurveyStep;
const surveyOf = (...steps: unknown[]) => normalizeSurvey({ key: 'k', schema: { steps } });

test('only the questions that can be asked are kept; without any there is no survey', () => {
  const good = step('a', 'boolean');
  // Dropped in turn are an unknown type, a blank title, an id that is no text, and null. The
  // fields that the input lacks come back as defaults.
  expect(surveyOf(step('b', 'slider'), { ...good, title: ' ' }, { ...good, id: 7 }, null, good)).toEqual({
    key: 'k',
    version: 1,
    kind: '',
    title: '',
    surface: 'bottom_sheet',
    schema: { steps: [good] },
    display: { dismissible: true, block_if_vpn_connecting: false },
  });
  expect(surveyOf(step('b', 'slider'))).toBeNull();
  expect(normalizeSurvey({ schema: { steps: [good] } })).toBeNull();
  expect(normalizeSurvey({ id: 5, schema: { steps: [good] } })?.key).toBe('5');
});

test.each([
  ['the order', {}, undefined, 1],
  ['the question', { next: 'c' }, undefined, 2],
  ['the chosen option first', { next: 'c' }, { next: 'FINISH' }, 3],
  ['a question before', {}, { next: 'a' }, 0],
  ['an unknown id', { next: 'nowhere' }, undefined, 1],
])('the next question follows %s', (_name, more, option, next) => {
  // Seen from position 0, `c` is 2 and the end is 3, the number of steps. An id that no step has
  // falls back to 0 + 1.
  const steps = [step('a', 'single_choice', more), step('b', 'boolean'), step('c', 'boolean')];
  expect(nextStepIndex(steps, 0, option)).toBe(next);
});

test.each([
  [{ rating: 4, nps: 9 }, true],
  [{ rating: 4, nps: 9, face: 2 }, false],
  [{ rating: 3 }, false],
  [{ yes: true }, true],
  [{ yes: false, rating: 5 }, false],
  [{ text: 'Great', choice: 'a' }, false],
  [{}, false],
])('%j is a happy outcome: %s', (answers, isPositive) => {
  // The text and the choice have no score, so alone they are never positive. With scores, one low
  // value spoils the rest: face 2 is below 3 although rating and nps pass.
  const steps = [
    step('rating', 'rating_5'),
    step('nps', 'nps_0_10'),
    step('face', 'emoji_3'),
    step('yes', 'boolean'),
    step('text', 'free_text'),
    step('choice', 'single_choice'),
  ];
  expect(isPositiveOutcome(steps, new Map(Object.entries(answers)))).toBe(isPositive);
});

describe('with the service', () => {
  beforeAll(signInAsGuest);
  const reported = () => backend.state.reported.engagement;
  beforeEach(() => {
    reported().length = 0;
  });

  test('answers are sent one by one; one that is lost does not hold up the user', async () => {
    backend.turn('survey-on');
    // The service offers `first_week` here; a survey with another key than the one asked for is
    // turned down.
    expect(await fetchSurveyByKey('other')).toBeNull();
    const survey = (await fetchActiveSurvey({ event: 'app_opened' }))!;
    const [score, wish] = survey.schema.steps as [SurveyStep, SurveyStep];
    const outcomes: SurveyOutcome[] = [];
    const run = createSurveyRun(survey);
    run.open((outcome) => outcomes.push(outcome));
    // The score has no answer yet and isn't optional, so the run stays where it is.
    await run.goOn();
    expect(run.progress.get().position).toBe(0);

    run.answer(score, 5);
    // The score is lost for good: a failed answer that isn't free text is let go, which is why
    // only `wish` turns up among the reported answers below.
    backend.failNext({ path: '/surveys/first_week/responses/', status: 400 });
    // Not awaited on purpose: `goOn` marks the run as sending before its first await, so the next
    // two calls meet a run that ignores them.
    const sent = run.goOn();
    // Too late to change it, and a second press sends nothing.
    run.answer(score, 1);
    await run.goOn();
    await sent;
    expect(run.progress.get()).toMatchObject({ position: 1, isSending: false });
    run.answer(wish, 'Dark icons');
    backend.failNext({ path: '/surveys/first_week/responses/', status: 400 });
    await run.goOn();
    // What was typed is another matter: the user may send it again.
    expect(run.progress.get()).toMatchObject({ position: 1, hasFailed: true });
    // The typed text is still in the progress and is sent again. The outcome is positive because
    // it is worked out from the run's own answers, where the lost 5 still counts.
    await run.goOn();
    expect(outcomes).toEqual([{ completed: true, positive: true }]);
    const events = () => reported().flatMap(({ event }) => event ?? []);
    // The run doesn't wait for its events to be sent, so they may come after the outcome and in
    // either order.
    await until(() => events().length === 2);
    expect(events().sort()).toEqual(['completed', 'shown']);
    expect(reported().filter((one) => one.answer)).toMatchObject([
      { survey: 'first_week', step_key: 'wish', answer: { value: 'Dark icons' } },
    ]);
    expect(await fetchActiveSurvey()).toBeNull();
  });
});

test('a survey that was taken away says nothing more, also when an answer was on its way', async () => {
  const survey = surveyOf(step('a', 'rating_5'))!;
  const run = createSurveyRun(survey);
  const finished = jest.fn();
  const takeAway = run.open(finished);
  run.answer(survey.schema.steps[0]!, 5);
  const sent = run.goOn();
  // Forgets the listener while the answer is under way. `goOn` still reaches the end, but finds
  // nobody to tell, and so does the later `close`.
  takeAway();
  await sent;
  run.close();
  expect(finished).not.toHaveBeenCalled();
});

test('a choice without any options holds nobody', async () => {
  const run = createSurveyRun(surveyOf(step('a', 'single_choice'))!);
  const finished = jest.fn();
  run.open(finished);
  await run.goOn();
  expect(finished).toHaveBeenCalledTimes(1);
});

test('closing counts the answers that were not sent', () => {
  const survey = surveyOf(step('a', 'rating_5'), step('b', 'free_text'))!;
  const run = createSurveyRun(survey);
  const finished = jest.fn();
  run.open(finished);
  run.answer(survey.schema.steps[0]!, 5);
  // The 5 was never sent, yet it makes the outcome positive. The first close lets go of the
  // listener, so the second tells nothing.
  run.close();
  run.close();
  expect(finished.mock.calls).toEqual([[{ completed: false, positive: true }]]);
});
