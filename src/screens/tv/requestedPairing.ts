import { createStore } from '@/tools/store';
import { parseTvPairingLink } from './pairingLink';

/** The challenge of the TV that the owner is being asked about, from its link until the question is closed. */
export const requestedPairing = createStore<string | null>(null);

/** Asks about the TV whose link was opened. Does nothing for any other link. */
export function takePairingLink(link: string): void {
  const challenge = parseTvPairingLink(link);
  if (challenge) requestedPairing.set(challenge);
}
