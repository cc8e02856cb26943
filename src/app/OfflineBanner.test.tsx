/*
 * Switches the simulated network off and on under fake timers, to show that the note waits before
 * it appears but not before it goes.
 */
import { act, screen } from '@testing-library/react-native';
import { simulated } from '@/platform/testing';
import { renderThemed, settle } from '@/ui/testing';
import { OfflineBanner } from './OfflineBanner';

jest.useFakeTimers();

const TEXT = 'Offline — showing saved data';

test('says that the device is offline once that has lasted, and goes with the first network', async () => {
  await renderThemed(<OfflineBanner />);
  act(() => simulated.setNetwork('none'));
  // Nothing at 3900 ms and the text 200 ms later: the delay lies between the two.
  await settle(3900);
  expect(screen.queryByText(TEXT)).toBeNull();
  await settle(200);
  screen.getByText(TEXT);
  act(() => simulated.setNetwork('wifi'));
  await settle();
  expect(screen.queryByText(TEXT)).toBeNull();
});
