/*
 * Lists the support questions in the order of the array, as translation keys and not as texts. The
 * last entry takes its keys from another group, so a key can't be worked out from an entry's
 * position.
 */
import type { TextKey } from '@/i18n/textKey';
import type { IconName } from '@/ui/icons';

interface FaqEntry {
  id: string;
  icon: IconName;
  question: TextKey;
  answer: TextKey;
}

/** What users ask most. */
export const SUPPORT_FAQ: readonly FaqEntry[] = [
  { id: 'connect', icon: 'zap', question: 'support.faq1Q', answer: 'support.faq1A' },
  { id: 'subscription', icon: 'credit-card', question: 'support.faq2Q', answer: 'support.faq2A' },
  { id: 'speed', icon: 'activity', question: 'support.faq3Q', answer: 'support.faq3A' },
  { id: 'identity', icon: 'user', question: 'support.faq4Q', answer: 'support.faq4A' },
  { id: 'refund', icon: 'rotate-ccw', question: 'support.faq5Q', answer: 'support.faq5A' },
  { id: 'devices', icon: 'devices', question: 'help.q5', answer: 'help.a5' },
];
