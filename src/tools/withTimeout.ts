/**
 * Settles like `work`, or with `onTimeout` (a value, or an error to fail with) once `ms` have passed.
 * What `work` does after that is ignored, its failure included.
 */
export function withTimeout<T, F = never>(
  work: Promise<T>,
  ms: number,
  onTimeout: () => F | Error,
): Promise<T | F> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      const outcome = onTimeout();
      if (outcome instanceof Error) reject(outcome);
      else resolve(outcome);
    }, ms);
    work.then(
      (value) => {
        clearTimeout(timer);
        resolve(value);
      },
      (error) => {
        clearTimeout(timer);
        reject(error);
      },
    );
  });
}

export function delay(ms: number): Promise<void> {
  return new Promise((resolve) => {
    setTimeout(resolve, ms);
  });
}
