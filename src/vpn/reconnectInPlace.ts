import type { VPNStateMachine } from './VPNStateMachine';

/**
 * Starts the tunnel anew where it was, for what it takes up only at its start. False when it failed; of another
 * request that came in between its own screen tells how it went.
 */
export async function reconnectInPlace(
  vpn: Pick<VPNStateMachine, 'getSnapshot' | 'switchLocation'>,
): Promise<boolean> {
  const { location } = vpn.getSnapshot().context;
  const outcome = await vpn.switchLocation(location).catch(() => false);
  // An attempt that was made counts as done for the machine, whatever came of it.
  return outcome !== false && vpn.getSnapshot().state !== 'error';
}
