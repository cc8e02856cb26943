/**
 * Work that waits until entrance animations have ended, so that it doesn't make them stutter.
 * Endless animations (shimmer, pulse) take no handle, or nothing would ever start.
 */
export interface DeferredWork {
  cancel(): void;
}

const open = new Set<object>();
const waiting = new Set<() => void>();
let settling: ReturnType<typeof setTimeout> | null = null;

/** Marks an entrance animation as running; call the result when it ends. */
export function createInteractionHandle(): () => void {
  const handle = {};
  open.add(handle);
  return () => {
    if (open.delete(handle)) settle();
  };
}

/** With a delay the work waits that much longer; cancelling ends either wait. */
export function afterInteractions(work: () => void, delayMs = 0): DeferredWork {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const start = () => {
    if (delayMs > 0) timer = setTimeout(work, delayMs);
    else work();
  };
  waiting.add(start);
  settle();
  return {
    cancel: () => {
      waiting.delete(start);
      clearTimeout(timer);
    },
  };
}

/** Starts the waiting work one turn later: a screen that just opened starts its animation in the same turn. */
function settle(): void {
  if (settling || open.size > 0 || waiting.size === 0) return;
  settling = setTimeout(() => {
    settling = null;
    if (open.size > 0) return;
    const due = [...waiting];
    waiting.clear();
    for (const work of due) {
      try {
        work();
      } catch (error) {
        setTimeout(() => {
          throw error;
        }, 0);
      }
    }
  }, 0);
}
