import { apiService } from '@/api/apiService';
import type { GiftPreview } from '@/api/endpoints/commerce';
import type { ApiFailure } from '@/api/result';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { GIFTS_QUERY_KEY } from '@/queries/gifts';
import { queryClient } from '@/queries/queryClient';
import type { AuthContextValue } from '@/session/types';
import { parseValidDate } from '@/tools/dates';
import { createStore } from '@/tools/store';
import { EMPTY_GIFT_CODE, normalizeGiftCode, parseGiftCodeInput } from './giftCode';

const GIFT_ERROR_CODES = [
  'invalid_code_format',
  'gift_not_found',
  'gift_not_paid',
  'gift_already_redeemed',
  'gift_unavailable',
  'account_required',
  'invited_account_not_allowed',
  'self_redeem_not_allowed',
];
/** After them a code will never be of use to anybody. */
const FINAL_CODES = ['invalid_code_format', 'gift_not_found', 'gift_already_redeemed', 'gift_unavailable'];

const PENDING_KEY = APP_STORAGE_KEYS.pendingGiftCode;
const NO_ANSWER: ApiFailure = { success: false };

export interface RedemptionState {
  /** What the field shows. */
  text: string;
  preview: GiftPreview | null;
  /** Set once the gift is this account's. */
  daysAdded: number | null;
  /** Key of the message under the field. */
  messageKey: string | null;
  isPreviewing: boolean;
  isRedeeming: boolean;
}

type Redeemer = Pick<AuthContextValue, 'userRole' | 'isGuestMode' | 'refreshSessionAfterPurchase'>;

interface Attempt {
  code: string;
  /** When the access ended before the first request went out. */
  endBefore: number;
  isSameSession: () => boolean;
}

/** Takes one gift code from the field or link to the account. */
export function createRedemption(openAccountAccess: (intent: 'login' | 'save') => void) {
  const state = createStore<RedemptionState>({
    text: EMPTY_GIFT_CODE,
    preview: null,
    daysAdded: null,
    messageKey: null,
    isPreviewing: false,
    isRedeeming: false,
  });
  const change = (changes: Partial<RedemptionState>) => state.set((now) => ({ ...now, ...changes }));
  const isEntered = (code: string) => normalizeGiftCode(state.get().text) === code;
  /** Kept while nobody knows whether the gift was redeemed: the next press must still find out. */
  let attempt: Attempt | null = null;

  async function previewCode(code: string): Promise<void> {
    if (state.get().isPreviewing) return;
    change({ isPreviewing: true, messageKey: null, preview: null });
    const answer = await apiService.previewGift(code).catch(() => NO_ANSWER);
    if (!answer.success && FINAL_CODES.includes(answer.errorCode ?? '')) await forgetPendingCode(code);
    change({ isPreviewing: false });
    // Meanwhile another code may have been entered: the answer says nothing about that one.
    if (!isEntered(code)) return;
    change(answer.success ? { preview: answer.data } : { messageKey: giftErrorKey(answer.errorCode) });
  }

  /**
   * The number of days that were added, or the refusal. An answer may get lost after the backend has acted, and
   * the repeated request is then refused: whether the access lasts longer than before tells how it went.
   */
  async function redeem(code: string, days: number): Promise<number | ApiFailure> {
    if (attempt?.code !== code || !attempt.isSameSession()) {
      const isSameSession = storage.sameSession();
      const endBefore = await readAccessEnd();
      if (endBefore === null) return NO_ANSWER;
      attempt = { code, endBefore, isSameSession };
    }
    const { endBefore, isSameSession } = attempt;
    if (!isSameSession()) return NO_ANSWER;
    const answer = await apiService.redeemGift(code);
    if (answer.success) return answer.data.daysAdded;

    const isRefusal = answer.httpStatus !== undefined && answer.httpStatus < 500;
    if (isRefusal && answer.errorCode !== 'gift_already_redeemed') return answer;
    const end = await readAccessEnd();
    if (end === null || !isSameSession()) return answer;
    if (end > endBefore) return days;
    if (isRefusal) attempt = null;
    return answer;
  }

  return {
    state,

    /** Begins with the code of the link that led here, or else with one that was kept for later. */
    async open(token: string | undefined): Promise<void> {
      const pending = await storage.getString(PENDING_KEY).catch(() => null);
      const given = token || pending;
      if (!given) return;
      const { formatted, canonical } = parseGiftCodeInput(given);
      change({ text: formatted });
      if (canonical) await previewCode(canonical);
      else if (given === pending) await forget();
    },

    enter(input: string): void {
      const { formatted, hasAmbiguousCharacters } = parseGiftCodeInput(input);
      const messageKey = hasAmbiguousCharacters ? 'gifts.ambiguousCharacters' : null;
      change({ text: formatted, preview: null, messageKey });
    },

    clear(): void {
      change({ text: EMPTY_GIFT_CODE, preview: null, messageKey: null });
      void forget();
    },

    check(): void {
      const { canonical, hasAmbiguousCharacters } = parseGiftCodeInput(state.get().text);
      if (canonical) void previewCode(canonical);
      else
        change({ messageKey: hasAmbiguousCharacters ? 'gifts.ambiguousCharacters' : 'gifts.codeIncomplete' });
    },

    async activate({ userRole, isGuestMode, refreshSessionAfterPurchase }: Redeemer): Promise<void> {
      const { text, preview, isRedeeming } = state.get();
      const code = normalizeGiftCode(text);
      if (!code || !preview || isRedeeming) return;
      change({ isRedeeming: true, messageKey: null });
      try {
        // It outlives a sign-in on the way, and a restart.
        await storage.setString(PENDING_KEY, code).catch(() => undefined);
        if (userRole === 'child') {
          change({ messageKey: giftErrorKey('invited_account_not_allowed') });
          return openAccountAccess('login');
        }
        if (isGuestMode || userRole === 'guest') return openAccountAccess('save');

        const outcome = await redeem(code, preview.days);
        if (typeof outcome !== 'number') {
          // Left waiting, one's own gift would be offered again at every start.
          if (outcome.errorCode === 'self_redeem_not_allowed') await forgetPendingCode(code);
          return change({ messageKey: giftErrorKey(outcome.errorCode) });
        }
        await forgetPendingCode(code);
        change({ daysAdded: outcome, preview: null });
        await refreshSessionAfterPurchase();
        await queryClient.invalidateQueries({ queryKey: GIFTS_QUERY_KEY });
      } catch {
        change({ messageKey: giftErrorKey(undefined) });
      } finally {
        change({ isRedeeming: false });
      }
    },
  };
}

export function giftErrorKey(code: string | undefined): string {
  return `gifts.errors.${code && GIFT_ERROR_CODES.includes(code) ? code : 'generic'}`;
}

/** In milliseconds; 0 for access without an end, null when the account can't be read. */
async function readAccessEnd(): Promise<number | null> {
  const answer = await apiService.getMobileMe();
  return answer.success ? (parseValidDate(answer.data.subscription.expiresAt)?.getTime() ?? 0) : null;
}

/** What is kept may be the code of a link that came later. */
async function forgetPendingCode(code: string): Promise<void> {
  const pending = await storage.getString(PENDING_KEY).catch(() => null);
  if (normalizeGiftCode(pending) === code) await forget();
}

/** A code that stays by accident is found to be of no use at the next start. */
function forget(): Promise<void> {
  return storage.remove(PENDING_KEY).catch(() => undefined);
}
