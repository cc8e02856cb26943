/*
 * Renders the hook for one normalized message and checks the order of its effects through a shared
 * list of steps. Reports, alerts, deep links, screen changes and the finishing callback write into
 * that list, while external links are read from the simulated platform. The shown report comes
 * from an effect on rendering, so it stands first in the expected lists.
 */
import { act, renderHook } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import * as paymentPolicy from '@/core/paymentPolicy';
import { storage } from '@/core/storage';
import * as deepLinks from '@/navigation/deepLinks';
import * as navigate from '@/navigation/navigateToScreen';
import * as alerts from '@/platform/alerts';
import { simulated } from '@/platform/testing';
import { consumeEngagementRequest } from './engagementRequests';
import { normalizeInAppMessage } from './inAppMessages';
import { useInAppActions } from './useInAppActions';

let steps: string[] = [];

beforeEach(() => {
  steps = [];
  const note = (name: string) => steps.push(name);
  jest.spyOn(apiService, 'postInAppEvent').mockImplementation(async (key, event) => {
    note(`${key} ${event}`);
    return { success: false };
  });
  jest.spyOn(alerts, 'showAlert').mockImplementation((title) => note(title));
  // push returns the new length of the list, so the comparison makes this handler answer true once
  // the link is noted.
  jest.spyOn(deepLinks, 'handlePushDeepLink').mockImplementation((link) => note(link) > 0);
  jest.spyOn(navigate, 'navigateToScreen').mockImplementation((name) => note(name));
});
afterEach(() => jest.restoreAllMocks());

const LINK = 'https://corvath.example/news';

function show(content: object, surveyId?: string) {
  const message = normalizeInAppMessage({
    key: 'm',
    surface: 'toast',
    survey_id: surveyId,
    content: { title: 'Hello', ...content },
  })!;
  const { result } = renderHook(() => useInAppActions(message, () => steps.push('finished')));
  return { ...result.current, ...message.content };
}

test.each([
  ['a link out', { deep_link: LINK }, ['m clicked', 'finished']],
  ['a screen link', { deep_link: 'zavoruzazu://plans' }, ['m clicked', 'finished', 'zavoruzazu://plans']],
  ['a bare screen name', { target: 'Plans' }, ['m clicked', 'finished', 'Plans']],
  ['a refused link', { deep_link: 'javascript:alert(1)' }, ['m clicked', 'finished']],
  ['no link', {}, ['m clicked', 'finished']],
])('%s: the report goes first, then the message, then the way', async (_name, action, expected) => {
  const { activate, primary } = show({ primary: { label: 'Go', ...action } });
  await act(async () => activate(primary));
  expect(steps).toEqual(['m shown', ...expected]);
  // The refused link and the empty action end with two steps as well, so the link itself is
  // compared: only the first row may open anything.
  expect(simulated.world.openedLinks).toEqual(
    expected.length === 2 && 'deep_link' in action && action.deep_link === LINK ? [LINK] : [],
  );
});

test('the second button without a link dismisses; a tap on the message asks its survey', () => {
  const { activate, dismiss, secondary } = show({ secondary: { label: 'Later' } }, 'week');
  activate(secondary);
  expect(consumeEngagementRequest()).toBeNull();
  // Null carries no action and so no link, which lets the survey id "week" become a request; the
  // dismissing button before it left none.
  activate(null);
  expect(consumeEngagementRequest()).toEqual({ kind: 'survey', key: 'week' });
  dismiss();
  expect(steps).toEqual([
    'm shown',
    'm dismissed',
    'finished',
    'm clicked',
    'finished',
    'm dismissed',
    'finished',
  ]);
});

test('a link that the store forbids keeps the message; one that fails says so', async () => {
  const gate = jest.spyOn(paymentPolicy, 'canOpenExternalInAppLink').mockResolvedValueOnce(false);
  const { activate, primary } = show({ primary: { label: 'Go', target: LINK } });
  await act(async () => activate(primary));
  // The refusal released the leaving flag, so this second tap reaches the policy check again and
  // meets the rejection. Neither tap reports a click or finishes the message.
  gate.mockRejectedValueOnce(new Error('no store'));
  await act(async () => activate(primary));
  expect(steps).toEqual([
    'm shown',
    'Purchases are currently unavailable. You can continue using an active subscription.',
    'Error',
  ]);
});

test('two quick taps close one message, and none after the account has changed', async () => {
  const { activate, primary } = show({ primary: { label: 'Go', target: LINK } });
  await act(async () => {
    // The first tap sets the leaving flag before it awaits the policy check, so the second returns
    // at once.
    activate(primary);
    activate(primary);
  });
  expect(steps).toEqual(['m shown', 'm clicked', 'finished']);
  // The flag is free again here. The session ends while the policy check is pending, so this tap
  // stops before it reports, finishes or opens a link.
  await act(async () => {
    activate(primary);
    storage.invalidateSession();
  });
  expect(steps).toHaveLength(3);
  expect(simulated.world.openedLinks).toEqual([LINK]);
});
