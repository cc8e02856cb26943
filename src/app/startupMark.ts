/** Tells, while developing, how long after the start of the process something happened. */
export function startupMark(name: string): void {
  if (!__DEV__) return;
  const start = (globalThis as { __CORVATH_STARTUP_T0?: number }).__CORVATH_STARTUP_T0;
  if (start) console.debug(`[startup] ${name}: ${Date.now() - start} ms`);
}
