import { Profiler, type ReactElement } from 'react';
import { backendForTests } from '@/api/testBackend';
import { navigateMainTab, rootNavigationRef } from '@/navigation/navigate';
import { simulated } from '@/platform/testing';
import { until } from '@/tools/testUntil';
import { App } from './App';

jest.mock(
  'react-native-safe-area-context',
  () => jest.requireActual('react-native-safe-area-context/jest/mock').default,
);

/** The plain renderer: the testing library's would wait for React around every step. */
const { create } = jest.requireActual<{ create(element: ReactElement): { unmount(): void } }>(
  'react-test-renderer',
);

backendForTests();

const TABS = ['Home', 'Profile', 'Devices', 'Settings'] as const;
const WALKS = 6;

test('the application comes to rest after walks through the tabs', async () => {
  simulated.keyValue.entries.set('@corvath:vpn_privacy_disclosure', '3');
  let commits = 0;
  const app = create(
    <Profiler id="application" onRender={() => void commits++}>
      <App />
    </Profiler>,
  );
  await until(() => rootNavigationRef.getCurrentRoute()?.name === 'Home');

  for (let walk = 0; walk < WALKS; walk++) {
    for (const tab of TABS) {
      navigateMainTab(tab);
      await turns(1);
    }
    // Hidden tabs hear of this one after the other.
    simulated.setNetwork('cellular');
    await turns(2);
    simulated.setNetwork('wifi');
    // React holds back what follows a switch for a moment.
    await turns(100, 5);
    const before = commits;
    await turns(100);
    // An application that never rests is drawn at least once a turn, on a machine of any speed.
    expect(commits - before).toBeLessThan(50);
  }
  app.unmount();
}, 300_000);

async function turns(count: number, ms = 0): Promise<void> {
  for (let turn = 0; turn < count; turn++) await new Promise((resolve) => setTimeout(resolve, ms));
}
