/*
 * Puts a handler in front of React Native's global one, which is kept and called afterwards.
 * Without `ErrorUtils` nothing is installed.
 */
import type { ErrorHook } from './types';

interface ErrorUtils {
  getGlobalHandler(): (error: unknown, isFatal?: boolean) => void;
  setGlobalHandler(handler: (error: unknown, isFatal?: boolean) => void): void;
}

export const errorHook: ErrorHook = {
  install(handler) {
    const utils = (globalThis as { ErrorUtils?: ErrorUtils }).ErrorUtils;
    if (!utils) return;
    const previous = utils.getGlobalHandler();
    utils.setGlobalHandler((error, isFatal) => {
      const passOn = () => previous?.(error, isFatal);
      let work: Promise<void> | void = undefined;
      try {
        work = handler(error, isFatal === true);
      } catch {
        // A failing handler must not keep the error from the next one.
      }
      // The previous handler may end the application, so a fatal error waits for the work, whether
      // that succeeds or fails.
      if (work && isFatal) work.then(passOn, passOn);
      else passOn();
    });
  },
};
