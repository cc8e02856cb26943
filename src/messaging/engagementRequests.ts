import { createEmitter } from '@/tools/emitter';

/** A wish to show one survey or one in-app message at once, whatever the schedule says. */
export interface EngagementRequest {
  kind: 'survey' | 'in_app';
  key: string;
  /** Nobody has pressed a button for it: it waits until the user has time. */
  canWait?: boolean;
}

const listeners = createEmitter<EngagementRequest>();
let listenerCount = 0;
let pending: EngagementRequest | null = null;

/** What opened messages and buttons ask for. Before somebody listens, the last request waits. */
export function requestEngagement(request: EngagementRequest): void {
  if (!request.key) return;
  pending = request;
  deliver();
}

export function subscribeToEngagementRequests(listener: (request: EngagementRequest) => void): () => void {
  const unsubscribe = listeners.subscribe(listener);
  let isListening = true;
  listenerCount += 1;
  deliver();
  return () => {
    if (isListening) listenerCount -= 1;
    isListening = false;
    unsubscribe();
  };
}

export function consumeEngagementRequest(): EngagementRequest | null {
  const request = pending;
  pending = null;
  return request;
}

function deliver(): void {
  if (listenerCount === 0) return;
  const request = consumeEngagementRequest();
  if (request) listeners.emit(request);
}
