import { backendForTests, signInAsGuest } from '@/api/testBackend';
import {
  fetchInAppMessageByKey,
  fetchInAppMessages,
  normalizeInAppMessage,
  reportInAppEvent,
  withoutDismissed,
} from './inAppMessages';

const backend = backendForTests();

const item = (over: object = {}) => ({ key: 'k', surface: 'toast', content: { title: 'Hello' }, ...over });

test('what is missing has its default', () => {
  expect(normalizeInAppMessage(item({ key: '', id: 7, expires_at: 'soon' }))).toEqual({
    key: '7',
    surface: 'toast',
    category: 'marketing',
    content: {
      icon: '',
      title: 'Hello',
      body: '',
      image_url: '',
      primary: null,
      secondary: null,
      dismissible: true,
    },
    surveyId: null,
    expiresAt: null,
    frequency: { max_shows: 0, cooldown_hours: 0, once_per_session: false, respect_global_cap: true },
    trigger: {},
    variant: '',
  });
});

test.each([
  [{ label: '  ', target: 'Plans' }, null],
  [
    { label: ' Go ', action: 'screen', target: 'Home', deep_link: ' ' },
    { label: 'Go', action: 'screen', target: 'Home' },
  ],
  [
    { label: 'Go', target: 'Home', action: { action: ' ', type: 'screen', target: 'Plans' } },
    { label: 'Go', action: 'screen', target: 'Plans' },
  ],
])('the button %j is %j', (primary, expected) => {
  const message = normalizeInAppMessage(item({ content: { title: 'Hello', primary } }));
  expect(message?.content.primary).toEqual(expected);
});

test('a list keeps its order and loses what cannot be shown', async () => {
  await signInAsGuest();
  backend.state.control.messages = [
    item({ key: 'late', expires_at: '2020-01-01T00:00:00Z' }),
    item({ key: 'second', surface: 'fullscreen' }),
    item({ key: 'nowhere', surface: 'popup' }),
    item({ key: 'empty', content: { image_url: 'https://corvath.example/a.png', primary: { label: 'Go' } } }),
    item({ key: 'first' }),
  ];
  const messages = await fetchInAppMessages('en');
  expect(messages.map(({ key }) => key)).toEqual(['second', 'first']);
  expect(withoutDismissed(messages, new Set(['in_app:second', 'survey:first']), 'in_app')).toHaveLength(1);
  expect((await fetchInAppMessageByKey('en', 'first'))?.key).toBe('first');
  expect(await fetchInAppMessageByKey('en', 'nowhere')).toBeNull();

  backend.failNext({ path: '/in-app/', status: 500, times: 2 });
  expect(await fetchInAppMessages('en')).toEqual([]);
  backend.failNext({ path: '/in-app/', status: 500, times: 2 });
  expect(await reportInAppEvent('first', 'clicked')).toBe(false);
});
