/*
 * Creates one engagement schedule and ties it to the signed-in session. The effects enter the
 * session, run the schedule and pass requests on to it; its onShow store then decides whether a
 * survey, a message or neither is drawn. What is drawn reports its end back to the schedule, while
 * the toast slot stands beside it at all times.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from '@/i18n/useTranslation';
import { createEngagementSchedule } from '@/messaging/engagement/schedule';
import { engagementServices } from '@/messaging/engagement/services';
import { subscribeToEngagementRequests } from '@/messaging/engagementRequests';
import { InAppSlot } from '@/screens/shared/inAppMessages/InAppSlot';
import { useAccountId } from '@/session/useAccountId';
import { useAuth } from '@/session/useAuth';
import { useSessionEpoch } from '@/session/useForSession';
import { useStore } from '@/tools/store';
import { InAppMessageView } from './InAppMessageView';
import { SurveyHost } from './SurveyHost';

/** Stands above the navigator and shows what the schedule puts before the user. */
export function EngagementHost() {
  const { isAuthenticated } = useAuth();
  const { language } = useTranslation();
  const epoch = useSessionEpoch();
  const accountId = useAccountId();
  const [schedule] = useState(() => createEngagementSchedule(engagementServices));
  const onShow = useStore(schedule.onShow);

  // Another account may sign in over this one without a sign-out between them.
  useEffect(
    () => (isAuthenticated ? schedule.enterSession() : undefined),
    [schedule, isAuthenticated, epoch, accountId],
  );
  // Kept apart from the effect above because only this one depends on the language: a new language
  // restarts the run without entering the session again. Effects run in the order written, so at
  // sign-in the session is entered before the run starts.
  useEffect(
    () => (isAuthenticated ? schedule.run() : undefined),
    [schedule, isAuthenticated, epoch, accountId, language],
  );
  useEffect(() => subscribeToEngagementRequests((request) => void schedule.request(request)), [schedule]);

  return (
    <>
      <InAppSlot surface="toast" />
      {onShow?.kind === 'survey' ? (
        <SurveyHost
          survey={onShow.survey}
          onFinished={(outcome) => schedule.finishSurvey(onShow.survey, outcome)}
        />
      ) : onShow ? (
        <InAppMessageView
          key={onShow.key}
          message={onShow.message}
          onFinished={() => schedule.finishMessage(onShow.message)}
        />
      ) : null}
    </>
  );
}
