import 'expo';
import { ROOT_COMPONENT_NAME } from '@/core/constants';
import { pushMessaging } from '@/platform/pushMessaging';
import { registerRoot } from '@/platform/root';

(globalThis as { __CORVATH_STARTUP_T0?: number }).__CORVATH_STARTUP_T0 = Date.now();

pushMessaging.setBackgroundHandler((data) => {
  const { stashBackgroundPush } =
    require('@/messaging/pendingPush') as typeof import('@/messaging/pendingPush');
  return stashBackgroundPush(data);
});

// The interface is loaded when the host asks for it: a process started for a push message needs none.
registerRoot(ROOT_COMPONENT_NAME, () => require('@/app/App').App);
