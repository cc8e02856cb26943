import { apiService } from '@/api/apiService';
import { asRecord, textOf, type JsonRecord } from '@/tools/jsonRecord';

export const SURVEY_STEP_TYPES = [
  'single_choice',
  'multi_choice',
  'emoji_3',
  'rating_5',
  'nps_0_10',
  'free_text',
  'boolean',
] as const;

type SurveyStepType = (typeof SURVEY_STEP_TYPES)[number];

export interface SurveyOption {
  value?: unknown;
  id?: unknown;
  label?: unknown;
  next?: unknown;
}

/** One question, as the service sent it. Only the first three fields have been looked at. */
export interface SurveyStep {
  id: string;
  title: string;
  type: SurveyStepType;
  subtitle?: unknown;
  placeholder?: unknown;
  optional?: unknown;
  /** The id of the step that follows, or a word for the end. */
  next?: unknown;
  options?: unknown;
}

export interface Survey {
  key: string;
  version: number;
  kind: string;
  title: string;
  surface: string;
  /** At least one step. */
  schema: JsonRecord & { steps: SurveyStep[] };
  display: { dismissible: boolean; block_if_vpn_connecting: boolean };
}

/** By step id, which is a name from outside. */
export type SurveyAnswers = ReadonlyMap<string, unknown>;

/** Null without a key, or without a question that this application can ask. */
export function normalizeSurvey(item: unknown): Survey | null {
  const record = asRecord(item);
  const key = textOf(record?.key) || textOf(record?.id);
  if (!record || !key) return null;
  const schema = asRecord(record.schema);
  const steps = Array.isArray(schema?.steps) ? schema.steps.filter(isSupportedStep) : [];
  if (steps.length === 0) return null;
  const display = asRecord(record.display);
  return {
    key,
    version: Number(record.version) || 1,
    kind: textOf(record.kind),
    title: textOf(record.title),
    surface: textOf(record.surface) || 'bottom_sheet',
    schema: { ...schema, steps },
    display: {
      dismissible: display?.dismissible !== false,
      block_if_vpn_connecting: Boolean(display?.block_if_vpn_connecting),
    },
  };
}

export function isSupportedStep(step: unknown): step is SurveyStep {
  const { id, title, type } = asRecord(step) ?? {};
  if (typeof id !== 'string' || !id || typeof title !== 'string' || !title.trim()) return false;
  return (SURVEY_STEP_TYPES as readonly string[]).includes(textOf(type));
}

/** The survey that the service wants asked now, if any. */
export async function fetchActiveSurvey(
  params: { event?: string; screen?: string; key?: string } = {},
): Promise<Survey | null> {
  const answer = await apiService.getActiveSurvey(params);
  return answer.success ? normalizeSurvey(answer.data?.survey) : null;
}

export async function fetchSurveyByKey(key: string): Promise<Survey | null> {
  const survey = await fetchActiveSurvey({ key });
  return survey?.key === key ? survey : null;
}

const END_WORDS = new Set(['done', 'end', 'finish', 'complete']);

/** The position of the next step; the number of steps stands for the end. */
export function nextStepIndex(
  steps: readonly SurveyStep[],
  current: number,
  chosen?: SurveyOption | null,
): number {
  const next = textOf(chosen?.next) || textOf(steps[current]?.next);
  if (END_WORDS.has(next.toLowerCase())) return steps.length;
  const named = next ? steps.findIndex(({ id }) => id === next) : -1;
  return named >= 0 ? named : current + 1;
}

export function optionsOf({ options }: SurveyStep): SurveyOption[] {
  if (!Array.isArray(options)) return [];
  return options.map(asRecord).filter((option): option is JsonRecord => option !== null);
}

/** A choice of nothing would hold the user for ever. */
export function isAnswerable(step: SurveyStep): boolean {
  return !step.type.endsWith('_choice') || optionsOf(step).length > 0;
}

/** Zero, "no" and a text of blanks are answers. */
export function isAnswered(answer: unknown): boolean {
  if (answer === undefined || answer === null || answer === '') return false;
  return !Array.isArray(answer) || answer.length > 0;
}

const HAPPY: Partial<Record<SurveyStepType, (answer: unknown) => boolean>> = {
  rating_5: (answer) => Number(answer) >= 4,
  nps_0_10: (answer) => Number(answer) >= 9,
  emoji_3: (answer) => Number(answer) >= 3,
  boolean: (answer) => answer === true,
};

/** Whether every score that the user gave is a good one, and there is one at all. */
export function isPositiveOutcome(steps: readonly SurveyStep[], answers: SurveyAnswers): boolean {
  const scored = steps.filter(({ id, type }) => HAPPY[type] && isAnswered(answers.get(id)));
  return scored.length > 0 && scored.every(({ id, type }) => HAPPY[type]!(answers.get(id)));
}

export async function reportSurveyEvent(
  key: string,
  event: 'shown' | 'completed' | 'dismissed',
): Promise<boolean> {
  return (await apiService.postSurveyEvent(key, event)).success;
}

export async function submitSurveyStep(
  key: string,
  submissionId: string,
  stepId: string,
  answer: unknown,
): Promise<boolean> {
  const response = {
    submission_id: submissionId,
    step_key: stepId,
    answered_at: new Date().toISOString(),
    answer: { value: answer },
  };
  return (await apiService.postSurveyResponse(key, response)).success;
}
