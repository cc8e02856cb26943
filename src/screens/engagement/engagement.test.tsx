/*
 * Checks how messages and surveys are shown, closed and reported, using the real message and
 * survey modules with the service calls replaced. What would be posted as an event is collected in
 * one shared array as "key event", so a test can compare both content and order. The clock is
 * fake, so time passes only when a test moves it. Messages live in a store outside React and are
 * cleared after each test.
 */
import { act, fireEvent, render, screen, userEvent } from '@testing-library/react-native';
import { Alert, Image } from 'react-native';
import { apiService } from '@/api/apiService';
import * as paymentPolicy from '@/core/paymentPolicy';
import { clearAllInAppMessages, getInAppSurface, setInAppMessages } from '@/messaging/engagement/surfaces';
import { normalizeSurvey } from '@/messaging/engagement/surveys';
import { requestEngagement } from '@/messaging/engagementRequests';
import { normalizeInAppMessage } from '@/messaging/inAppMessages';
import { simulated } from '@/platform/testing';
import { InAppSlot } from '@/screens/shared/inAppMessages/InAppSlot';
import { stillPage } from '@/ui/stillPage';
import { ThemeProvider } from '@/ui/theme';
import { account, renderScreen } from '../testScreen';
import { EngagementHost } from './EngagementHost';
import { InAppMessageView } from './InAppMessageView';
import { SurveyHost } from './SurveyHost';

/**
 * The user events pause between their steps. Under a fake clock Jest has to move those pauses
 * along, or a press would never finish.
 */
const user = userEvent.setup({ advanceTimers: jest.advanceTimersByTime });
/**
 * The async variant also lets promises settle between timers, and act has the resulting state
 * drawn before the test goes on.
 */
const wait = (ms: number) => act(() => jest.advanceTimersByTimeAsync(ms));
/**
 * The surface doubles as the key, which is why events read like 'toast shown'. Fields in content
 * override the default title.
 */
const message = (surface: string, content: object) =>
  normalizeInAppMessage({ key: surface, surface, content: { title: 'Half price', ...content } })!;
const events: string[] = [];

beforeEach(() => {
  jest.useFakeTimers();
  // Emptied in place, since the tests and the recorder below hold the same array.
  events.length = 0;
  const note = async (key: string, event: string) => {
    events.push(`${key} ${event}`);
    return { success: true as const, data: undefined };
  };
  jest.spyOn(apiService, 'postInAppEvent').mockImplementation(note);
  jest.spyOn(apiService, 'postSurveyEvent').mockImplementation(note);
  jest.spyOn(apiService, 'postSurveyResponse').mockResolvedValue({ success: true, data: undefined });
});
afterEach(() => {
  clearAllInAppMessages();
  jest.restoreAllMocks();
  jest.useRealTimers();
});

test('a toast leaves by itself without a word; a tap on one without a button follows it', async () => {
  setInAppMessages([message('toast', {})]);
  render(<InAppSlot surface="toast" />, { wrapper: ThemeProvider });
  await wait(3000);
  // The next check brings the same toast again, which mustn't prolong it.
  act(() => setInAppMessages([message('toast', {})]));
  // Together 3000, 1999 and 1 make the 5000 ms that a toast stays. Had its second arrival
  // restarted the time, it would still be there after the last step.
  await wait(1999);
  screen.getByRole('button', { name: 'Half price' });
  await wait(1);
  expect(getInAppSurface('toast')).toBeNull();
  // The repeated arrival isn't counted as another showing, and leaving by itself sends no event.
  expect(events).toEqual(['toast shown']);

  act(() => setInAppMessages([message('toast', {})]));
  await user.press(screen.getByRole('button', { name: 'Half price' }));
  expect(screen.queryByText('Half price')).toBeNull();
  // Once the toast has gone, the same message counts as shown anew, and a tap is reported as a
  // click, not as a dismissal.
  expect(events).toEqual(['toast shown', 'toast shown', 'toast clicked']);
});

test.each(['inline_banner', 'home_card'] as const)('the page spaces its %s', (surface) => {
  setInAppMessages([message(surface, {})]);
  render(<InAppSlot surface={surface} style={{ marginBottom: 12 }} />, {
    wrapper: ThemeProvider,
  });
  // Takes the second View in the tree, so another wrapper around the card would make this look at
  // the wrong element.
  const [, card] = screen.root.findAllByType('View' as never);
  expect(card).toHaveStyle({ marginBottom: 12 });
});

test('a picture that cannot be loaded goes only when nobody looks at what stands below it', () => {
  setInAppMessages([message('home_card', { image_url: 'https://example.org/a.png' })]);
  render(<InAppSlot surface="home_card" />, { wrapper: ThemeProvider });
  const pictures = () => screen.UNSAFE_queryAllByType(Image);
  // While the page is held still, a failed picture keeps its place, so what stands below it
  // doesn't jump. It goes as soon as the hold ends.
  act(() => stillPage.set(true));
  fireEvent(pictures()[0]!, 'error');
  expect(pictures()).toHaveLength(1);
  act(() => stillPage.set(false));
  expect(pictures()).toHaveLength(0);
});

test('a survey from a notification waits, also when the service writes the account in another way', async () => {
  const ask = { title: 'Will you stay?', id: 'a', type: 'boolean' };
  // Only a call with the right key finds the survey. A check without a key gets null, so what
  // appears later must come from the request.
  const getSurvey = async ({ key }: { key?: string } = {}) => ({
    success: true as const,
    data: { survey: key === 'stay' ? { key, schema: { steps: [ask] } } : null },
  });
  jest.spyOn(apiService, 'getActiveSurvey').mockImplementation(getSurvey);
  // The id is first the number 1 and then the text '1'. Both must count as one account, or the
  // redraw would lose the waiting survey.
  const as = (id: string | number) => account({}, { user: { id, name: 'Ann', telegramId: null } });
  const { redrawWith } = await renderScreen('Main', EngagementHost, as(1));
  requestEngagement({ kind: 'survey', key: 'stay', canWait: true });
  redrawWith(as('1'));
  await wait(5000);
  screen.getByRole('heading', { name: 'Will you stay?' });
});

test('what must be answered has no other way out', async () => {
  const onFinished = jest.fn();
  const must = message('fullscreen', { dismissible: false, primary: { label: 'Understood' } });
  const { unmount } = render(<InAppMessageView message={must} onFinished={onFinished} />, {
    wrapper: ThemeProvider,
  });
  expect(screen.queryByRole('button', { name: 'Close' })).toBeNull();
  // The event that a modal gets from the system's back button; it mustn't offer a way round the
  // missing close button.
  fireEvent(screen.getByText('Half price'), 'requestClose');
  expect(onFinished).not.toHaveBeenCalled();
  await user.press(screen.getByRole('button', { name: 'Understood' }));
  expect(onFinished).toHaveBeenCalledTimes(1);
  unmount();

  // Only the first of the two is marked as not dismissible, so the same slot component is seen
  // both without and with a close button.
  setInAppMessages([message('home_card', { dismissible: false }), message('inline_banner', {})]);
  render(<InAppSlot surface="home_card" />, { wrapper: ThemeProvider });
  screen.getByText('Half price');
  expect(screen.queryByRole('button', { name: 'Close' })).toBeNull();
  render(<InAppSlot surface="inline_banner" />, { wrapper: ThemeProvider });
  await user.press(screen.getByRole('button', { name: 'Close' }));
  expect(getInAppSurface('inline_banner')).toBeNull();
  expect(events.at(-1)).toBe('inline_banner dismissed');
});

test.each([
  ['home_card', 'has no button', {}],
  [
    'fullscreen',
    'has one that the store forbids',
    { primary: { label: 'Pay', deep_link: 'https://a.example' } },
  ],
])('a lasting %s that %s can be closed', async (surface, _, content) => {
  jest.spyOn(paymentPolicy, 'canOpenExternalInAppLink').mockResolvedValue(false);
  // No real alert opens in a test, so its first button is pressed at once to let the code behind
  // it continue.
  jest.spyOn(Alert, 'alert').mockImplementation((_title, _text, buttons) => buttons![0]!.onPress!());
  const onFinished = jest.fn();
  const must = message(surface, { dismissible: false, ...content });
  render(<InAppMessageView message={must} onFinished={onFinished} />, { wrapper: ThemeProvider });
  const button = screen.queryByRole('button', { name: 'Pay' });
  if (button) await user.press(button);
  await user.press(screen.getByRole('button', { name: 'Close' }));
  fireEvent(screen.getByText('Half price'), 'requestClose');
  // One call comes from the close button and one from the request to close. The press on 'Pay'
  // adds none, since the refused link doesn't finish the message.
  expect(onFinished).toHaveBeenCalledTimes(2);
});

test('what comes while nobody can see it counts as shown from the first look on', async () => {
  const Page = () => (
    <>
      <InAppSlot surface="toast" />
      <InAppSlot surface="home_card" />
    </>
  );
  const { leaveFor, goBack } = await renderScreen('Main', Page, account());
  leaveFor('Plans');
  act(() => setInAppMessages([message('toast', {}), message('home_card', {})]));
  // Two things now hide the messages: another screen and the background. Going back removes only
  // the first of them.
  act(() => simulated.world.appState.set('background'));
  goBack();
  // Longer than the 5000 ms of a toast, so this also shows that its time doesn't run while it
  // can't be seen.
  await wait(6000);
  expect(events).toEqual([]);
  act(() => simulated.world.appState.set('active'));
  expect(events).toEqual(['toast shown', 'home_card shown']);
  expect(getInAppSurface('toast')).not.toBeNull();
  leaveFor('Plans');
  goBack();
  // Leaving the page and returning to it doesn't count as a second showing.
  expect(events).toHaveLength(2);
});

test('an option that ends the survey says so on the button', async () => {
  const survey = normalizeSurvey({
    key: 'stay',
    schema: {
      steps: [
        {
          id: 'a',
          title: 'Will you stay:',
          type: 'single_choice',
          options: [{ id: 'yes', label: 'Yes', next: 'End' }, { label: 'No' }],
        },
        { id: 'b', title: 'Why?', type: 'multi_choice', options: [{ id: 'x' }, { id: 'y' }] },
      ],
    },
  })!;
  const onFinished = jest.fn();
  render(<SurveyHost survey={survey} onFinished={onFinished} />, { wrapper: ThemeProvider });
  screen.getByRole('heading', { name: 'Will you stay' });
  expect(screen.getByRole('button', { name: 'Next' })).toBeDisabled();
  // The text of the button follows the selection before anything is sent: 'Yes' leads to the end,
  // and 'No' brings back 'Next'.
  await user.press(screen.getByRole('radio', { name: 'Yes' }));
  screen.getByRole('button', { name: 'Submit response' });
  await user.press(screen.getByRole('radio', { name: 'No' }));
  await user.press(screen.getByRole('button', { name: 'Next' }));
  screen.getByText('Question 2 of 2');
  // The third press takes y off again, so only x is left to be sent.
  await user.press(screen.getByRole('checkbox', { name: 'y' }));
  await user.press(screen.getByRole('checkbox', { name: 'x' }));
  await user.press(screen.getByRole('checkbox', { name: 'y' }));
  await user.press(screen.getByRole('button', { name: 'Submit response' }));
  // The option 'No' has neither value nor id, so its position is sent as '1'. Each step is posted
  // by itself, under its own step_key.
  expect(jest.mocked(apiService.postSurveyResponse).mock.calls).toMatchObject([
    ['stay', { step_key: 'a', answer: { value: '1' } }],
    ['stay', { step_key: 'b', answer: { value: ['x'] } }],
  ]);
  expect(onFinished).toHaveBeenCalledWith({ completed: true, positive: false });
  expect(events).toEqual(['stay shown', 'stay completed']);
});

test('a typed text outlives a survey that gives way; closing over it asks what becomes of it', async () => {
  const alert = jest.spyOn(Alert, 'alert').mockImplementation(() => undefined);
  const survey = normalizeSurvey({
    key: 'wish',
    schema: { steps: [{ id: 'a', title: 'What is missing?', type: 'free_text' }] },
  })!;
  const onFinished = jest.fn();
  // Hands back only unmount, which plays the part of a survey being taken off the screen.
  const ask = () =>
    render(<SurveyHost survey={survey} onFinished={onFinished} />, { wrapper: ThemeProvider }).unmount;
  // With nothing typed, closing finishes at once and no question is asked.
  const takeAway = ask();
  await user.press(screen.getByRole('button', { name: 'Close' }));
  expect(onFinished).toHaveBeenCalledTimes(1);
  expect(alert).not.toHaveBeenCalled();
  takeAway();
  onFinished.mockClear();

  // The text is typed in one sheet and closed over in the next. The alert can appear there only if
  // the text has survived the unmounting.
  const giveWay = ask();
  fireEvent.changeText(screen.getByPlaceholderText(/./), 'A map');
  giveWay();
  ask();
  await user.press(screen.getByRole('button', { name: 'Not now' }));
  expect(alert).toHaveBeenCalledTimes(1);
  // The replaced alert presses nothing, so the survey stays open and this second way of closing
  // can be tried on the same sheet.
  await user.press(screen.getByRole('button', { name: 'Close' }));
  expect(onFinished).not.toHaveBeenCalled();
  // The last button of the latest alert is the one that keeps the answer; pressing it sends the
  // text and completes the survey.
  await act(async () => alert.mock.lastCall![2]!.at(-1)!.onPress!());
  expect(jest.mocked(apiService.postSurveyResponse).mock.calls).toMatchObject([
    ['wish', { answer: { value: 'A map' } }],
  ]);
  expect(onFinished).toHaveBeenCalledWith({ completed: true, positive: false });
});
