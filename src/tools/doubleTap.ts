import { isWithinLast } from './dates';

const DOUBLE_TAP_MS = 500;

/** Tells the second tap of a double tap, which would undo what the first one did, from a press that is meant. */
export function createDoubleTapGuard() {
  let actedAt = 0;
  return {
    noteAction() {
      actedAt = Date.now();
    },
    isSecondTap: () => isWithinLast(DOUBLE_TAP_MS, actedAt),
  };
}
