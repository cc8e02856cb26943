/*
 * Renders small parts of the home tab inside the theme to check what a user reads and presses, and
 * calls some helper functions directly. Effects outside the screen are read from `simulated`:
 * opened links from its world, queued events from its key-value store. Some expectations compare
 * whole lists there, so a test needs them to begin without what an earlier test left.
 */
import { NavigationContainer } from '@react-navigation/native';
import { act, render, screen, userEvent } from '@testing-library/react-native';
import type { ReactElement } from 'react';
import type { ServiceIncident } from '@/api/endpoints/telemetry';
import { resolveSubscriptionAccess } from '@/core/subscription';
import { normalizeSubscription } from '@/core/subscriptionRecord';
import { i18n } from '@/i18n/i18n';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import { usedPercent } from '@/screens/shared/TrafficBar';
import { ThemeProvider } from '@/ui/theme';
import { greetingName } from './HomeHeader';
import { HomeConnectionPreview } from './HomeConnectionPreview';
import { ServiceIncidentCard } from './ServiceIncidentCard';
import { SupportReplyChip } from './SupportReplyChip';
import { TrafficCard } from './TrafficCard';
import { isTrafficLimitNews, reportTrafficMilestone } from './trafficMilestones';
import { TrialCountdownBanner } from './TrialCountdownBanner';

const user = userEvent.setup();
const draw = (element: ReactElement) => render(<ThemeProvider>{element}</ThemeProvider>);

const incident: ServiceIncident = {
  id: '1',
  revision: '1',
  title: 'Slow connections',
  summary: 'Some servers answer late.',
  details: '',
  status: 'monitoring',
  severity: 'resolved',
  actionUrl: 'https://status.example.org',
  startedAt: '',
  resolvedAt: null,
  updates: [
    { status: 'investigating', message: 'We are looking.', publishedAt: '' },
    { status: 'monitoring', message: 'Servers were replaced.', publishedAt: '' },
  ],
};

test('the picture of the tab says after a moment that something is under way', async () => {
  draw(<HomeConnectionPreview isLoading />);
  // The text appears only after a delay, so the wait may last ten seconds. Hidden elements are
  // included because the query could otherwise pass over text that is kept from accessibility.
  await screen.findByText('Please wait…', { includeHiddenElements: true }, { timeout: 10_000 });
});

test('an incident tells its story and leads to the status page', async () => {
  draw(<ServiceIncidentCard incident={incident} />);
  await user.press(screen.getByRole('button', { name: 'Slow connections. Some servers answer late.' }));
  expect(screen.getAllByText('Monitoring recovery')).toHaveLength(2);
  expect(screen.getAllByText('Some servers answer late.')).toHaveLength(2);
  // The incident has two updates and one line between them, so the count is one less than the
  // updates.
  expect(screen.getAllByTestId('rail-line')).toHaveLength(1);
  await user.press(screen.getByRole('button', { name: 'Open status page' }));
  expect(simulated.world.openedLinks).toEqual(['https://status.example.org']);
});

test('an incident never runs what its address carries', async () => {
  draw(<ServiceIncidentCard incident={{ ...incident, actionUrl: 'javascript:alert(1)' }} />);
  // A query without a name works only while the card shows a single button, since `getByRole`
  // throws on several matches.
  await user.press(screen.getByRole('button'));
  await user.press(screen.getByRole('button', { name: 'Open status page' }));
  // The button was there and was pressed, so an empty list means that the press itself opened
  // nothing.
  expect(simulated.world.openedLinks).toEqual([]);
});

// At 0 days the guest flag decides the text: a guest reads that free access has ended, anyone else
// that there is no subscription. The rows with days left count them, with "day" for 1 and "days"
// for 5.
test.each([
  [0, true, 'Free access has ended', "Choose a plan so protection doesn't stop"],
  [0, false, 'No subscription', 'Choose a plan'],
  [1, false, '1 day of free access left', "Choose a plan so protection doesn't stop"],
  [5, true, '5 days of free access left', "Choose a plan so protection doesn't stop"],
])('the banner with %s days for a guest: %s', (daysLeft, isGuestMode, title, subtitle) => {
  draw(<TrialCountdownBanner onPress={jest.fn()} daysLeft={daysLeft} isGuestMode={isGuestMode} />);
  screen.getByText(title);
  screen.getByText(subtitle);
});

// One reply gets no badge, 2 shows its number, and 150 is cut to "99+". The accessible name still
// carries the full count.
test.each([
  [1, null],
  [2, '2'],
  [150, '99+'],
])('a support chip for %s replies', async (count, badge) => {
  const onPress = jest.fn();
  draw(<SupportReplyChip count={count} subject="" onPress={onPress} />);
  const name = `Support replied in “Support request”. Unread messages: ${count}`;
  // The pattern finds any text that begins with a digit, so for a null badge it proves that no
  // number is drawn at all.
  expect(screen.queryByText(/^\d/)).toEqual(badge === null ? null : screen.getByText(badge));
  await user.press(screen.getByRole('button', { name }));
  expect(onPress).toHaveBeenCalled();
});

// Only the first word of a trimmed name is used. "Pixel 9" comes without an email or a telegramId
// and gives no greeting, and neither does "Гость", even with a telegramId.
test.each([
  [{ id: 1, name: '  Ann Maria Lee ', email: 'ann@example.org' }, 'Ann'],
  [{ id: 1, name: 'Ann', telegramId: '7' }, 'Ann'],
  [{ id: 1, name: 'Pixel 9' }, ''],
  [{ id: 1, name: 'Гость', telegramId: '7' }, ''],
  [null, ''],
])('the greeting of %j', (account, name) => {
  expect(greetingName(account)).toBe(name);
});

test('the traffic bar shows the first bytes', () => {
  // A share of 0.005 would be half a percent, but is raised to 2 so that it can be seen; exactly 0
  // stays 0.
  expect([0, 0.005, 0.5, 1].map(usedPercent)).toEqual([0, 2, 50, 100]);
});

test('the arrow of an offer points where reading goes on', async () => {
  const subscription = normalizeSubscription({ id: 1, status: 'free' })!;
  draw(
    <NavigationContainer>
      <TrafficCard
        subscription={subscription}
        access={resolveSubscriptionAccess(subscription)}
        firstMonthOffer={{ discountPercent: 20, remaining: '23:59' }}
      />
    </NavigationContainer>,
  );
  screen.getByText(/23:59 →$/);
  // The language changes under a mounted card, so `act` lets it render again before the arrow is
  // looked up.
  await act(() => i18n.changeLanguage('ar'));
  screen.getByText(/23:59 ←$/);
  // `i18n` is shared by the whole module, so Arabic would otherwise remain for the tests that
  // follow.
  await act(() => i18n.changeLanguage('en'));
});

test('each traffic milestone is reported once for a period', async () => {
  const milestone = { isExhausted: false, resetText: 'current', usedRatio: 0.8, remainingBytes: 10 };
  // Both reports start before either has finished, yet only one event may be queued for the period
  // "current".
  await Promise.all([reportTrafficMilestone(milestone), reportTrafficMilestone(milestone)]);
  await reportTrafficMilestone({ ...milestone, isExhausted: true });
  const queue = JSON.parse(simulated.keyValue.entries.get('@corvath:event_queue_v1') ?? '[]');
  expect(queue.map(({ type }: { type: string }) => type)).toEqual([
    'traffic_milestone_80',
    'traffic_exhausted',
  ]);
});

test('a traffic milestone of one account is not told as the next one’s', async () => {
  const milestone = { isExhausted: true, resetText: 'other', usedRatio: 1, remainingBytes: 0 };
  // Not awaited yet: the session has to end while the report is still on its way.
  const reported = reportTrafficMilestone(milestone);
  storage.invalidateSession();
  await reported;
  expect(simulated.keyValue.entries.get('@corvath:event_queue_v1')).toBeUndefined();
});

test('the end of the traffic is news once for a period, and when nobody knows', async () => {
  expect([
    await isTrafficLimitNews('a'),
    await isTrafficLimitNews('a'),
    await isTrafficLimitNews('b'),
  ]).toEqual([true, false, true]);
  // "b" has been told already and would give false. With the read failing, the answer falls back
  // to true.
  simulated.keyValue.controls.failNext('getItem');
  expect(await isTrafficLimitNews('b')).toBe(true);
});
