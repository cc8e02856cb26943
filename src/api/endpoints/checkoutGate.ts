import type { ApiFailure } from '@/api/result';

/** What a method answers, without asking the backend, where this build may not sell. */
export const CHECKOUT_UNAVAILABLE: ApiFailure = Object.freeze({
  success: false as const,
  errorCode: 'checkout_unavailable',
});
