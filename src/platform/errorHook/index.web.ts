import type { ErrorHook } from './types';

export const errorHook: ErrorHook = {
  install(handler) {
    const failed = (event: ErrorEvent) => void handler(event.error ?? event.message, false);
    const rejected = (event: PromiseRejectionEvent) => void handler(event.reason, false);
    window.addEventListener('error', failed);
    window.addEventListener('unhandledrejection', rejected);
    return () => {
      window.removeEventListener('error', failed);
      window.removeEventListener('unhandledrejection', rejected);
    };
  },
};
