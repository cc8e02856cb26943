/** A store that fails once must not cost a sign-in. */
export async function withSecondTry<T>(
  isOvertaken: () => boolean,
  step: () => T,
): Promise<Awaited<T> | undefined> {
  try {
    return await step();
  } catch {
    return isOvertaken() ? undefined : await step();
  }
}
