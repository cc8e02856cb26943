/*
 * Turns NetInfo's states into the application's own through `fromLibrary`, for a single question
 * and for a subscription alike.
 */
import NetInfo, { type NetInfoState } from '@react-native-community/netinfo';
import type { NetworkMonitor, NetworkState } from './types';

export const networkState: NetworkMonitor = {
  fetch: async () => fromLibrary(await NetInfo.fetch()),
  subscribe: (listener) => NetInfo.addEventListener((state) => listener(fromLibrary(state))),
};

type Details = { cellularGeneration?: string | null; isConnectionExpensive?: boolean };

function fromLibrary(state: NetInfoState): NetworkState {
  // Details are null without a connection, and their fields differ by the type of network. On wifi
  // the generation therefore becomes null, while a cost that isn't stated stays undefined.
  const details = state.details as Details | null;
  // Until the system has answered for the first time, the library says that there is no connection.
  const isKnown = state.type !== 'unknown';
  return {
    isConnected: isKnown ? state.isConnected : null,
    isInternetReachable: isKnown ? state.isInternetReachable : null,
    type: state.type,
    cellularGeneration: details?.cellularGeneration ?? null,
    isConnectionExpensive: details?.isConnectionExpensive,
  };
}
