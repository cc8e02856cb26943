import { apiService } from '@/api/apiService';
import * as deepLinks from '@/navigation/deepLinks';
import * as navigate from '@/navigation/navigateToScreen';
import { simulated } from '@/platform/testing';
import { consumeEngagementRequest } from './engagementRequests';
import { handlePushNavigationPayload } from './pushNavigation';

let opened: string[] = [];

beforeEach(() => {
  opened = [];
  jest.spyOn(apiService, 'reportPushOpened').mockResolvedValue(undefined);
  jest.spyOn(navigate, 'navigateToScreen').mockImplementation((name) => name && opened.push(name));
  jest.spyOn(deepLinks, 'handlePushDeepLink').mockImplementation((link) => {
    const isKnown = /^zavoruzazu:\/\/(plans|home)/.test(link);
    if (isKnown) opened.push(link);
    return isKnown;
  });
});
afterEach(() => jest.restoreAllMocks());

const PLANS = 'zavoruzazu://plans';

test.each<[Record<string, string>, string[]]>([
  [{ action_type: 'url', action_target: PLANS, screen: 'Help' }, [PLANS]],
  [{ action_type: 'TELEGRAM', action_target: '@corvath' }, ['https://t.me/corvath']],
  [{ action_type: 'telegram', action_target: 'tg://resolve?domain=a' }, ['tg://resolve?domain=a']],
  [{ action_type: 'url', action_target: ' https://corvath.example ' }, ['https://corvath.example']],
  [{ action_type: 'url', action_target: 'javascript:alert(1)', screen: 'Help' }, []],
  [{ action_type: 'screen', action_target: 'Nowhere', deep_link: PLANS }, ['Nowhere']],
  [{ action_type: 'url', action_target: ' ', deep_link: PLANS, screen: 'Help' }, [PLANS]],
  [{ deep_link: 'zavoruzazu://email-auth?token=1', screen: ' Help ' }, ['Help']],
  [{ survey_id: ' ', screen: 'Help' }, ['Help']],
  [{}, []],
])('%j leads to %j', async (data, expected) => {
  handlePushNavigationPayload(data);
  await Promise.resolve();
  expect([...opened, ...simulated.world.openedLinks]).toEqual(expected);
  expect(apiService.reportPushOpened).not.toHaveBeenCalled();
});

test('a survey comes before a message, and both before any way', () => {
  handlePushNavigationPayload({
    survey_id: ' week ',
    in_app_key: 'card',
    action_target: PLANS,
    push_log_id: '7',
  });
  expect(consumeEngagementRequest()).toEqual({ kind: 'survey', key: 'week', canWait: true });
  handlePushNavigationPayload({ in_app_key: 'card', idempotency_key: 'once', log_id: '' });
  expect(consumeEngagementRequest()).toEqual({ kind: 'in_app', key: 'card' });
  expect(opened).toEqual([]);
  expect(jest.mocked(apiService.reportPushOpened).mock.calls).toEqual([
    [{ logId: '7' }],
    [{ idempotencyKey: 'once' }],
  ]);
});
