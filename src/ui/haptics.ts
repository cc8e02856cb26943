import { haptics } from '@/platform/haptics';
import type { HapticKind } from '@/platform/haptics/types';

/** Without a motor, or with touch feedback switched off, nothing is felt. */
export function triggerHaptic(kind: HapticKind = 'medium'): void {
  haptics.perform(kind).catch(() => undefined);
}
