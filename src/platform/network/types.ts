export interface NetworkState {
  /** Null while the system can't tell. */
  isConnected: boolean | null;
  isInternetReachable: boolean | null;
  /** "wifi", "cellular", "ethernet", "vpn", "bluetooth", "wimax", "other", "none" or "unknown". */
  type: string;
  /** "2g" to "5g" on a cellular network, where known. */
  cellularGeneration: string | null;
  /** The network is metered, as cellular ones mostly are. Missing where the system doesn't say. */
  isConnectionExpensive?: boolean;
}

export interface NetworkMonitor {
  fetch(): Promise<NetworkState>;
  subscribe(listener: (state: NetworkState) => void): () => void;
}
