/*
 * Plays one sequence against state that the module keeps between calls, the pending request and
 * the number of listeners, so the order of the steps matters.
 */
import {
  consumeEngagementRequest,
  requestEngagement,
  subscribeToEngagementRequests,
  type EngagementRequest,
} from './engagementRequests';

test('the last request waits for the first listener; later ones are heard at once', () => {
  const heard: EngagementRequest[] = [];
  requestEngagement({ kind: 'survey', key: 'first' });
  requestEngagement({ kind: 'in_app', key: 'second' });
  // Ignored for its empty key, so `second` goes on waiting.
  requestEngagement({ kind: 'in_app', key: '' });
  const stop = subscribeToEngagementRequests((request) => heard.push(request));
  expect(heard).toEqual([{ kind: 'in_app', key: 'second' }]);

  requestEngagement({ kind: 'survey', key: 'third' });
  expect(heard).toHaveLength(2);
  expect(consumeEngagementRequest()).toBeNull();

  stop();
  // Must not count twice: at -1 listeners `fourth` would be handed to nobody and lost.
  stop();
  requestEngagement({ kind: 'survey', key: 'fourth' });
  expect(heard).toHaveLength(2);
  expect(consumeEngagementRequest()).toEqual({ kind: 'survey', key: 'fourth' });
});
