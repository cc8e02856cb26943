/*
 * Listens for the page's uncaught errors and unhandled rejections, and reports none of them as
 * fatal.
 */
import type { ErrorHook } from './types';

export const errorHook: ErrorHook = {
  install(handler) {
    window.addEventListener('error', ({ error, message }) => void handler(error ?? message, false));
    window.addEventListener('unhandledrejection', ({ reason }) => void handler(reason, false));
  },
};
