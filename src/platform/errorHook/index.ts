import type { ErrorHook } from './types';

interface ErrorUtils {
  getGlobalHandler(): (error: unknown, isFatal?: boolean) => void;
  setGlobalHandler(handler: (error: unknown, isFatal?: boolean) => void): void;
}

export const errorHook: ErrorHook = {
  install(handler) {
    const utils = (globalThis as { ErrorUtils?: ErrorUtils }).ErrorUtils;
    if (!utils) return () => undefined;
    const previous = utils.getGlobalHandler();
    utils.setGlobalHandler((error, isFatal) => {
      try {
        handler(error, isFatal === true);
      } finally {
        previous?.(error, isFatal);
      }
    });
    return () => utils.setGlobalHandler(previous);
  },
};
