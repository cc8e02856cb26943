/**
 * The states an application can be in, and how they are asked for and followed.
 */
export type AppStateStatus = 'active' | 'background' | 'inactive';

export interface AppStateMonitor {
  current(): AppStateStatus;
  subscribe(listener: (state: AppStateStatus) => void): () => void;
}
