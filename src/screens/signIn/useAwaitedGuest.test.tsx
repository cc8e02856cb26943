/*
 * Runs useAwaitedGuest for 300 seconds of fake time against a service that answers, while the
 * guest start never ends the wait, and compares the pauses between the tries.
 */
import { act, render } from '@testing-library/react-native';
import { useState } from 'react';
import { apiService } from '@/api/apiService';
import { testSession } from '@/session/testSession';
import { AuthContext } from '@/session/useAuth';
import { delay } from '@/tools/withTimeout';
import { useAwaitedGuest } from './useAwaitedGuest';

jest.mock('@react-navigation/native', () => ({ useIsFocused: () => true }));

test('a service in trouble is asked for a guest account ever more rarely, not every few seconds', async () => {
  jest.useFakeTimers();
  jest.spyOn(apiService, 'getAppConfig').mockResolvedValue({ success: true, data: {} } as never);
  const { session } = testSession();
  session.set({ guestAwaits: 'service' });
  const tries: number[] = [];
  function Page() {
    const [isIdle, setIdle] = useState(true);
    useAwaitedGuest(isIdle, async () => {
      tries.push(Date.now());
      // Being busy for a second stops the hook's timer and starts it anew, so the growing pause
      // must outlast the effect.
      setIdle(false);
      await delay(1000);
      setIdle(true);
    });
    return null;
  }
  render(
    <AuthContext.Provider value={session.getValue()}>
      <Page />
    </AuthContext.Provider>,
  );
  for (let second = 0; second < 300; second++) await act(() => jest.advanceTimersByTimeAsync(1000));
  // Tries come at 2, 7, 16 and 33 seconds and so on; 7 - 2 less the second of work gives 4. After
  // 32 the doubled 64 is capped at 60.
  const pauses = tries.slice(1).map((time, index) => Math.round((time - tries[index]!) / 1000) - 1);
  expect(pauses).toEqual([4, 8, 16, 32, 60, 60, 60]);
  jest.useRealTimers();
});
