/*
 * Walks through two notices that wait for the user's answer: the privacy one holds back the
 * interface until the answer is stored, and the VPN one holds back a connect. The tests press the
 * buttons by name and look at the screen, the simulated storage and the VPN module. In both, a
 * failed write leaves the notice open with an error, and a second try gets through.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native';
import { Text } from 'react-native';
import { isTelemetryEnabled } from '@/core/telemetryConsent';
import { simulated } from '@/platform/testing';
import { ThemeProvider } from '@/ui/theme';
import { requestAndroidVpnConsent } from '@/vpn/gates';
import { AndroidVpnDisclosure } from './AndroidVpnDisclosure';
import { PrivacyDisclosureGate } from './PrivacyDisclosureGate';

/**
 * Written out here, so that a changed key in the application, which would lose the answers already
 * stored, fails these tests.
 */
const VERSION_KEY = '@corvath:vpn_privacy_disclosure';
const CHOICE_KEY = '@settings:analytics';
const { entries, controls } = simulated.keyValue;

// The steps' own time counts, not that of a busy machine.
beforeEach(() => jest.useFakeTimers());
afterEach(() => jest.useRealTimers());

const press = (name: string) => fireEvent.press(screen.getByRole('button', { name }));

describe('the privacy notice', () => {
  // The child shows the flag that the gate hands it, so "inside" on the screen means that the gate
  // is open.
  const draw = () =>
    render(
      <ThemeProvider>
        <PrivacyDisclosureGate>
          {(isFirstRun) => <Text>inside {String(isFirstRun)}</Text>}
        </PrivacyDisclosureGate>
      </ThemeProvider>,
    );

  test('once accepted, it never comes back', async () => {
    entries.set(VERSION_KEY, '3');
    draw();
    await screen.findByText('inside false');
    expect(screen.queryByText('App data')).toBeNull();
  });

  test.each([
    ['Continue without analytics', false],
    ['Allow and continue', true],
  ])('"%s" lets the user in', async (button, analytics) => {
    // An answer to an earlier version doesn't count: with '2' stored the notice shows again, and
    // the flag is then true as on a first run.
    entries.set(VERSION_KEY, '2');
    draw();
    await screen.findByText('App data');
    expect(screen.queryByText(/inside/)).toBeNull();
    press(button);
    await screen.findByText('inside true');
    expect([entries.get(VERSION_KEY), entries.get(CHOICE_KEY)]).toEqual(['3', String(analytics)]);
    expect(isTelemetryEnabled()).toBe(analytics);
  });

  test('stays open while the answer cannot be stored, and the back key does not pass it', async () => {
    draw();
    await screen.findByText('App data');
    // Only the next write fails, so the same button succeeds at the second press.
    controls.failNext('setItem', new Error('disk full'));
    press('Allow and continue');
    await screen.findByText('Something went wrong. Please try again.');
    act(() => void simulated.pressBack());
    expect(screen.queryByText(/inside/)).toBeNull();
    press('Allow and continue');
    await screen.findByText('inside true');
  });
});

describe('the VPN disclosure', () => {
  const TITLE = 'Data used by the VPN';
  let answer: { given: boolean; sheetIsGone: boolean } | undefined;
  const ask = async () => {
    render(
      <ThemeProvider>
        <AndroidVpnDisclosure />
      </ThemeProvider>,
    );
    answer = undefined;
    // Notes the state of the sheet at the moment the promise resolves; a later look couldn't tell
    // whether the connect had gone on too early.
    void requestAndroidVpnConsent().then((given) => {
      answer = { given, sheetIsGone: screen.queryByText(TITLE) === null };
    });
    await screen.findByText(TITLE);
  };

  test('the connect goes on when the consent is recorded and the sheet gone', async () => {
    const record = jest.spyOn(simulated.vpn.module, 'acceptVpnDataConsent');
    record.mockResolvedValueOnce(false);
    await ask();
    press('Agree and connect');
    await screen.findByText('Something went wrong. Please try again.');
    press('Agree and connect');
    press('Agree and connect');
    await waitFor(() => expect(answer).toEqual({ given: true, sheetIsGone: true }));
    // One refused record and one accepted: the second of the two quick presses adds no call.
    expect(record).toHaveBeenCalledTimes(2);
    record.mockRestore();
  });

  test('declining records nothing', async () => {
    await ask();
    press("Don't connect yet");
    await waitFor(() => expect(answer).toEqual({ given: false, sheetIsGone: true }));
    expect(await simulated.vpn.module.hasVpnDataConsent?.()).toBe(false);
  });
});
