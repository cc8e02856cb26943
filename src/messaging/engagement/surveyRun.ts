import { untilInFront } from '@/platform/appState/onReturn';
import { createStore, type Store } from '@/tools/store';
import {
  isAnswerable,
  isAnswered,
  isPositiveOutcome,
  nextStepIndex,
  reportSurveyEvent,
  submitSurveyStep,
  type Survey,
  type SurveyAnswers,
  type SurveyOption,
  type SurveyStep,
} from './surveys';

export interface SurveyOutcome {
  /** False when the user closed the survey before its end. */
  completed: boolean;
  positive: boolean;
}

interface SurveyProgress {
  position: number;
  answers: SurveyAnswers;
  /** The options behind the answers of single choices: they may lead to different steps. */
  chosen: ReadonlyMap<string, SurveyOption | undefined>;
  isSending: boolean;
  /** What the user has typed didn't arrive, and waits for another try. */
  hasFailed: boolean;
}

/** One display of a survey: its questions one after another, each answer sent as the user moves on. */
interface SurveyRun {
  steps: readonly SurveyStep[];
  progress: Store<SurveyProgress>;
  /** The survey stands before the user; the result takes it away without a word to anybody. */
  open(onFinished: (outcome: SurveyOutcome) => void): () => void;
  answer(step: SurveyStep, answer: unknown, option?: SurveyOption): void;
  goOn(): Promise<void>;
  close(): void;
}

const unfinished = new WeakMap<Survey, SurveyRun>();

/** A survey that had to give way goes on where the user left it. */
export function surveyRunOf(survey: Survey): SurveyRun {
  const run = unfinished.get(survey) ?? createSurveyRun(survey);
  unfinished.set(survey, run);
  return run;
}

export function createSurveyRun(survey: Survey): SurveyRun {
  const { steps } = survey.schema;
  const submissionId = newSubmissionId();
  const progress = createStore<SurveyProgress>({
    position: 0,
    answers: new Map(),
    chosen: new Map(),
    isSending: false,
    hasFailed: false,
  });
  let tellFinished: ((outcome: SurveyOutcome) => void) | null = null;
  const { patch } = progress;

  const finish = (completed: boolean) => {
    unfinished.delete(survey);
    if (!tellFinished) return;
    const tell = tellFinished;
    tellFinished = null;
    void reportSurveyEvent(survey.key, completed ? 'completed' : 'dismissed');
    tell({ completed, positive: isPositiveOutcome(steps, progress.get().answers) });
  };

  return {
    steps,
    progress,
    open(onFinished) {
      tellFinished = onFinished;
      let isThere = true;
      void untilInFront().then(() => isThere && reportSurveyEvent(survey.key, 'shown'));
      return () => {
        isThere = false;
        tellFinished = null;
      };
    },
    answer(step, answer, option) {
      const { answers, chosen, isSending } = progress.get();
      // The answer being sent must stay the one that the user sees.
      if (isSending) return;
      patch({
        answers: new Map(answers).set(step.id, answer),
        chosen: new Map(chosen).set(step.id, option),
      });
    },
    async goOn() {
      const { position, answers, chosen, isSending, hasFailed } = progress.get();
      const step = steps[position]!;
      if (isSending || !mayGoOn(step, answers)) return;
      const answer = answers.get(step.id);
      if (isAnswered(answer)) {
        patch({ isSending: true });
        const arrived = await submitSurveyStep(survey.key, submissionId, step.id, answer);
        // A choice that didn't arrive is let go. A typed text stops the user once, to try it again.
        if (!arrived && step.type === 'free_text' && !hasFailed) {
          return patch({ isSending: false, hasFailed: true });
        }
      }
      const next = nextStepIndex(steps, position, chosen.get(step.id));
      const isEnd = next >= steps.length;
      patch({ position: isEnd ? position : next, isSending: false, hasFailed: false });
      if (isEnd) finish(true);
    },
    close: () => finish(false),
  };
}

export function mayGoOn(step: SurveyStep, answers: SurveyAnswers): boolean {
  return step.optional === true || !isAnswerable(step) || isAnswered(answers.get(step.id));
}

/** Ties the answers of one display together. */
function newSubmissionId(): string {
  return `sub-${Date.now().toString(36)}-${Math.floor(Math.random() * 1_000_000).toString(36)}`;
}
