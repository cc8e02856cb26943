import { layoutDirection } from '@/platform/layoutDirection';
import { isRTL } from './languages';

/** The direction that was forced in this run. It takes effect at the next start. */
let pending: boolean | undefined;

/**
 * Sets the writing direction that goes with a language. True when it differs from the one in
 * force, which the running screens keep until the application is started again.
 */
export function applyLayoutDirection(code: string): boolean {
  try {
    const wanted = isRTL(code);
    const inForce = layoutDirection.isRTL();
    layoutDirection.allowRTL(wanted);
    if (wanted !== inForce) {
      layoutDirection.forceRTL(wanted);
      pending = wanted;
      return true;
    }
    // Arabic and back to English before a restart: the next start must not turn around.
    if (pending !== undefined && pending !== inForce) {
      layoutDirection.forceRTL(inForce);
      pending = undefined;
    }
    return false;
  } catch {
    return false;
  }
}
