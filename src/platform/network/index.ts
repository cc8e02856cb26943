import NetInfo, { type NetInfoState } from '@react-native-community/netinfo';
import type { NetworkMonitor, NetworkState } from './types';

export const networkState: NetworkMonitor = {
  fetch: async () => fromLibrary(await NetInfo.fetch()),
  subscribe: (listener) => NetInfo.addEventListener((state) => listener(fromLibrary(state))),
};

type Details = { cellularGeneration?: string | null; isConnectionExpensive?: boolean };

function fromLibrary(state: NetInfoState): NetworkState {
  const details = state.details as Details | null;
  return {
    isConnected: state.isConnected,
    isInternetReachable: state.isInternetReachable,
    type: state.type,
    cellularGeneration: details?.cellularGeneration ?? null,
    isConnectionExpensive: details?.isConnectionExpensive,
  };
}
