import { createEmitter } from '@/tools/emitter';

/** A running tunnel went down, and the user didn't ask for it. */
export interface DiagnosticsEvent {
  type: 'tunnel_drop';
  cause: 'serverFailure' | 'system' | 'configChanged' | 'unknown' | 'controlTrafficFailed';
  locationId: string | null;
  country: string | null;
  engineId: string | null;
  /** The connection will be brought back without the user. */
  willReconnect: boolean;
}

const events = createEmitter<DiagnosticsEvent>();

/** Listeners run before this returns, so they must not block. */
export function emitDiagnosticsEvent(event: DiagnosticsEvent): void {
  events.emit(event);
}

export function subscribeDiagnosticsEvents(listener: (event: DiagnosticsEvent) => void): () => void {
  return events.subscribe((event) => {
    try {
      listener(event);
    } catch {
      // A fault in reporting must not become the fault to report.
    }
  });
}
