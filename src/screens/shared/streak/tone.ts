import type { RedesignTokens } from '@/ui/redesign';

/** The colours of a streak that was interrupted, is the longest so far, or goes on. */
export function streakTone(state: string, tokens: RedesignTokens) {
  if (state === 'broken') return { color: tokens.inkDim, text: tokens.inkDim, wash: tokens.sunken };
  if (state === 'record') return { color: tokens.warn, text: tokens.warn, wash: tokens.warnWash };
  return { color: tokens.accent, text: tokens.accentInk, wash: tokens.accentWash };
}
