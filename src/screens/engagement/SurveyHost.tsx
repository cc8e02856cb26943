/*
 * Leads the user through a survey in a sheet, one step at a time. The run from surveyRunOf holds
 * the position, the answers and the state of sending; the sheet draws its progress store and
 * passes answers, goOn and close back to it. The outcome arrives through the callback given to
 * run.open. Typed text outlives the sheet, so a survey that had to give way shows it again when it
 * returns.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { mayGoOn, surveyRunOf, type SurveyOutcome } from '@/messaging/engagement/surveyRun';
import { isAnswered, nextStepIndex, type Survey } from '@/messaging/engagement/surveys';
import { TextButton } from '@/screens/shared/inAppMessages/messageParts';
import { askToKeep } from '@/screens/shared/useUnsavedChanges';
import { useStore } from '@/tools/store';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { triggerHaptic } from '@/ui/haptics';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { StepBody } from './StepBody';

interface SurveyHostProps {
  survey: Survey;
  onFinished: (outcome: SurveyOutcome) => void;
}

/** Asks the questions of a survey one after another, in a sheet. */
export function SurveyHost({ survey, onFinished }: SurveyHostProps) {
  // Another survey begins with its own first question.
  return <SurveySheet key={survey.key} survey={survey} onFinished={onFinished} />;
}

function SurveySheet({ survey, onFinished }: SurveyHostProps) {
  const { t } = useTranslation();
  const finished = useEffectEvent(onFinished);
  const [run] = useState(() => surveyRunOf(survey));
  // The run is opened once per mount, and what open returns serves as the cleanup. Going through
  // the effect event lets a new onFinished be used without opening the run again.
  useEffect(() => run.open((outcome) => finished(outcome)), [run]);
  const { position, answers, chosen, isSending, hasFailed } = useStore(run.progress);
  const { steps } = run;
  const step = steps[position]!;
  // An option can redirect the survey, so this changes with the selection: on the first of two
  // steps, an option whose next is 'End' makes the button say finish, and another option turns it
  // back to next.
  const isLast = nextStepIndex(steps, position, chosen.get(step.id)) >= steps.length;
  const { dismissible } = survey.display;
  // One colon at the end is cut, so 'Will you stay:' is shown and announced as 'Will you stay'.
  const title = step.title.trim().replace(/:$/, '');
  const hasUnsentText = step.type === 'free_text' && isAnswered(answers.get(step.id));
  /** Asks before a typed answer is dropped: the user may have missed the button. */
  const closeOrAsk = () => {
    // Only typed text is worth a question; a selected chip or an empty field is dropped without
    // one.
    if (!hasUnsentText) return run.close();
    askToKeep(t, {
      title: t('survey.finish'),
      text: t('survey.keepAnswer'),
      action: t('common.yes'),
      // Keeping the answer takes the same path as the button in the footer: the text is sent and
      // the survey goes on or ends.
      keep: () => void run.goOn(),
      drop: run.close,
    });
  };

  // The sheet's own closing and the "not now" button share closeOrAsk, so neither can lose typed
  // text silently. StepBody is keyed by the position, so that local state such as focus isn't
  // carried over between two steps of the same type.
  return (
    <AdaptiveModal
      visible
      variant="sheet"
      dismissible={dismissible}
      keyboardAware={step.type === 'free_text'}
      scrollable
      accessibilityLabel={title}
      onClose={closeOrAsk}
      footer={
        <View style={styles.buttons}>
          <CRButton
            title={t(isLast ? 'survey.finish' : 'survey.next')}
            disabled={!mayGoOn(step, answers)}
            loading={isSending}
            onPress={() => void run.goOn()}
          />
          {dismissible ? (
            <TextButton title={t('survey.notNow')} onPress={closeOrAsk} style={styles.notNow} />
          ) : null}
        </View>
      }
    >
      <View style={styles.content}>
        <Progress position={position} count={steps.length} />
        <LiveRegion style={styles.question}>
          <CRTitle size="sm" heading>
            {title}
          </CRTitle>
          {typeof step.subtitle === 'string' && step.subtitle ? <CRText>{step.subtitle}</CRText> : null}
        </LiveRegion>
        <StepBody
          key={position}
          step={step}
          title={title}
          answer={answers.get(step.id)}
          disabled={isSending}
          onAnswer={(answer, option) => {
            // Typing already has the keyboard's own vibration.
            if (step.type !== 'free_text') triggerHaptic('selection');
            // The option is handed on because the run needs it to find the next step.
            run.answer(step, answer, option);
          }}
        />
        {hasFailed && !isSending ? (
          <LiveRegion role="alert">
            <CRText tone="danger">{t('deviceManage.networkErrorRetry')}</CRText>
          </LiveRegion>
        ) : null}
      </View>
    </AdaptiveModal>
  );
}

function Progress({ position, count }: { position: number; count: number }) {
  const { t } = useTranslation();
  const { accent, sunken } = useRedesignTokens();
  // The step on screen counts as reached, so the first of 5 gives 20 and the last gives 100. In a
  // survey of 20 steps the first would give 5 and is raised to 8, which keeps the bar visible.
  const percent = Math.max(8, ((position + 1) / count) * 100);
  return (
    <View style={styles.progress}>
      <CRText tone="tertiary" style={styles.progressText}>
        {t('survey.progress', { current: position + 1, total: count })}
      </CRText>
      <View aria-hidden style={[styles.track, { backgroundColor: sunken }]}>
        <View style={[styles.bar, { backgroundColor: accent, width: `${percent}%` }]} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  content: { gap: 18 },
  progress: { gap: 8 },
  progressText: { fontSize: 13, lineHeight: 18 },
  track: { height: 4, borderRadius: 2, overflow: 'hidden' },
  bar: { height: 4, borderRadius: 2 },
  question: { gap: 6 },
  buttons: { gap: 4, marginTop: 20 },
  notNow: { alignSelf: 'center', paddingHorizontal: 16 },
});
