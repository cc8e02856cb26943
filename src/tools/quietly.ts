/** Waits for the end of a step whose failure changes nothing for its caller. */
export async function quietly(step: () => unknown): Promise<void> {
  try {
    await step();
  } catch {
    // The caller says why it doesn't matter.
  }
}
