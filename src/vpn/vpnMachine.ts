import { fetchIsOnline } from '@/core/reachability';
import { accessAnswers } from '@/core/subscription';
import { delay } from '@/tools/withTimeout';
import { DefaultConfigFetcher, registerThroughTunnel } from './configFetcher';
import { DefaultVPNConnector } from './connector';
import { DEFAULT_RETRY_CONFIG, timeoutsForPlatform } from './rules';
import { VPNStateMachine } from './VPNStateMachine';

/** The connection of this device, for as long as the application runs. */
export const vpnMachine = new VPNStateMachine(
  new DefaultConfigFetcher(),
  new DefaultVPNConnector(),
  DEFAULT_RETRY_CONFIG,
  timeoutsForPlatform('android'),
);

vpnMachine.subscribe(({ state }) => {
  if (state === 'connected') void registerThroughTunnel();
});

accessAnswers.subscribe((hasAccess) => {
  // It was paid for since.
  if (hasAccess && vpnMachine.getSnapshot().context.error?.code === 'ACCESS_NOT_ACTIVE') vpnMachine.reset();
});

/** The tunnel is being set up or taken down, or will be in a moment. */
export function isVpnBusy(): boolean {
  const { state, isStarting, reconnectScheduledAt } = vpnMachine.getSnapshot();
  if (state === 'loading_config' || state === 'connecting' || state === 'disconnecting') return true;
  return isStarting || reconnectScheduledAt !== null;
}

const TRIES_LIMIT_S = 30;

/** Waits while the connection repeats a failed attempt by itself, but not for a network that is missing. */
export async function ownTriesOver(): Promise<void> {
  for (let waited = 0; waited < TRIES_LIMIT_S && isVpnBusy(); waited += 1) {
    await delay(1000);
    if (!(await fetchIsOnline())) return;
  }
}
