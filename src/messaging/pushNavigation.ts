/*
 * Turns the data of an opened push into one action: an engagement request, a followed link, an
 * external address or a screen. The opening is reported first, without waiting for the answer. The
 * fields are then tried in a fixed order, and the first usable one ends the search.
 */
import { apiService } from '@/api/apiService';
import { TELEGRAM_LINK_HOST } from '@/platform/links/types';
import { openExternal } from '@/core/openExternal';
import { handlePushDeepLink } from '@/navigation/deepLinks';
import { navigateToScreen } from '@/navigation/navigateToScreen';
import { textOf } from '@/tools/jsonRecord';
import { requestEngagement } from './engagementRequests';
import type { PushData } from './pushPayload';

/** Goes where an opened message points. */
export function handlePushNavigationPayload(data: PushData | null | undefined): void {
  if (!data) return;
  reportOpened(data);

  const [surveyId, inAppKey] = [trimmed(data.survey_id), trimmed(data.in_app_key)];
  if (surveyId) return requestEngagement({ kind: 'survey', key: surveyId, canWait: true });
  if (inAppKey) return requestEngagement({ kind: 'in_app', key: inAppKey });

  const target = trimmed(data.action_target);
  // An application link is followed as such, even if the message calls it a web address or a screen.
  if (target && handlePushDeepLink(target)) return;
  // A type other than these three falls through to deep_link and then to screen, so an unknown
  // action_type doesn't swallow the tap.
  if (target) {
    const type = textOf(data.action_type).toLowerCase();
    if (type === 'telegram') return leaveFor(telegramLink(target));
    if (type === 'url') return leaveFor(target);
    if (type === 'screen') return navigateToScreen(target, data);
  }
  const link = trimmed(data.deep_link);
  if (link && handlePushDeepLink(link)) return;
  navigateToScreen(trimmed(data.screen), data);
}

function reportOpened(data: PushData): void {
  // Without either identifier there is nothing to report, and the navigation goes on all the same.
  const logId = textOf(data.log_id) || textOf(data.push_log_id);
  const idempotencyKey = textOf(data.idempotency_key);
  if (!logId && !idempotencyKey) return;
  void apiService.reportPushOpened({
    ...(logId && { logId }),
    ...(idempotencyKey && { idempotencyKey }),
  });
}

function telegramLink(target: string): string {
  const isLink = target.startsWith('http') || target.startsWith('tg://');
  return isLink ? target : `https://${TELEGRAM_LINK_HOST}/${target.replace(/^@/, '')}`;
}

function leaveFor(address: string): void {
  openExternal(address).catch(() => undefined);
}

const trimmed = (value: unknown) => textOf(value).trim();
