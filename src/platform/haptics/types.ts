export type HapticKind = 'selection' | 'light' | 'medium' | 'heavy' | 'success' | 'warning' | 'error';

/** Fails where the device has no such motor. */
export interface Haptics {
  perform(kind: HapticKind): Promise<void>;
}
