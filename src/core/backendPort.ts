/** What the core needs of the backend. The client above it fills the slot at start. */
export interface BackendPort {
  ingestUserEvent(
    type: string,
    payload: Record<string, unknown>,
    deviceId?: string,
    occurredAt?: string,
  ): Promise<{ success: boolean }>;
}

let connected: BackendPort | null = null;

export function connectBackend(port: BackendPort | null): void {
  connected = port;
}

/** Null until the client is there; callers treat that like an unreachable backend. */
export function backendPort(): BackendPort | null {
  return connected;
}
