import { nonBlank } from '@/tools/jsonRecord';

/** Why and from where a purchase began. Links and messages may carry anything. */
export function purchaseOrigin(
  params: { context?: unknown; source?: unknown } | undefined,
  fallback = 'manual',
): { context: string; source: string } {
  const context = nonBlank(params?.context) ?? fallback;
  return { context, source: nonBlank(params?.source) ?? context };
}

/** Ties together what the analytics learns of one purchase. */
export function newCheckoutSessionId(): string {
  return `checkout_${Date.now()}_${Math.random().toString(36).slice(2, 10)}`;
}
