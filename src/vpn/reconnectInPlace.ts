import type { VPNStateMachine } from './VPNStateMachine';

/**
 * Restarts the tunnel at the same place, for settings that it reads only at its start. False when that failed. Where
 * another request came in between, the screen that made it tells how it went.
 */
export async function reconnectInPlace(
  vpn: Pick<VPNStateMachine, 'getSnapshot' | 'switchLocation'>,
): Promise<boolean> {
  const { location } = vpn.getSnapshot().context;
  const outcome = await vpn.switchLocation(location).catch(() => false);
  // The machine's true only says that the attempt was made.
  return outcome !== false && vpn.getSnapshot().state !== 'error';
}
