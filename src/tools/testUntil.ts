/** The real timer, taken before a test can replace it with a fake one. */
const { setTimeout: realSetTimeout } = globalThis;
const TURN_MS = 5;
/** The limit counts turns and not time, since a busy machine needs more of it for each. */
const MOST_TURNS = 3000;

/** Waits for real work, such as a request to the backend of a test, also while fake timers stand still. */
export async function until(holds: () => unknown): Promise<void> {
  for (let turn = 0; turn < MOST_TURNS; turn++) {
    if (await holds()) return;
    await new Promise((resolve) => realSetTimeout(resolve, TURN_MS));
  }
  throw new Error(`Never came: ${holds}`);
}
