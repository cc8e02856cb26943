import { apiService } from '@/api/apiService';
import type { GiftPreview } from '@/api/endpoints/commerce';
import { keepGiftCode, readPendingGiftCode } from '@/core/pendingGift';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { isTextKey } from '@/i18n/i18n';
import type { TextKey } from '@/i18n/textKey';
import { GIFTS_QUERY_KEY } from '@/queries/gifts';
import { queryClient } from '@/queries/queryClient';
import { unfinishedGiftCode } from '@/screens/shared/keptTexts';
import type { AuthContextValue } from '@/session/types';
import { createStore } from '@/tools/store';
import { EMPTY_GIFT_CODE, normalizeGiftCode, parseGiftCodeInput } from './giftCode';
import { findRedeemed, redeemGift } from './redeemGift';

/** Refusals after which the code is of no use to anybody. */
const FINAL_CODES = ['invalid_code_format', 'gift_not_found', 'gift_already_redeemed', 'gift_unavailable'];

const PENDING_KEY = APP_STORAGE_KEYS.pendingGiftCode;

interface RedemptionState {
  /** What the field shows. */
  text: string;
  preview: GiftPreview | null;
  /** Set once the gift is this account's. */
  daysAdded: number | null;
  /** Key of the message under the field. */
  messageKey: TextKey | null;
  isPreviewing: boolean;
  isRedeeming: boolean;
}

type Redeemer = Pick<AuthContextValue, 'userRole' | 'isGuestMode'>;

interface RedemptionExits {
  openAccountAccess(intent: 'login' | 'save'): void;
  /** Reads the account again, which has got more days. */
  refreshAccount(): Promise<void>;
}

/** Takes one gift code from the field or link to the account. */
export function createRedemption({ openAccountAccess, refreshAccount }: RedemptionExits) {
  const state = createStore<RedemptionState>({
    text: unfinishedGiftCode.get() || EMPTY_GIFT_CODE,
    preview: null,
    daysAdded: null,
    messageKey: null,
    isPreviewing: false,
    isRedeeming: false,
  });
  const { patch } = state;
  const isEntered = (code: string) => normalizeGiftCode(state.get().text) === code;

  async function previewCode(code: string): Promise<void> {
    if (state.get().isPreviewing) return;
    patch({ isPreviewing: true, messageKey: null, preview: null });
    const answer = await apiService.previewGift(code);
    if (!answer.success && FINAL_CODES.includes(answer.errorCode ?? '')) await forgetPendingCode(code);
    // This account may have redeemed it, and the answer got lost, perhaps with the whole application.
    const added = answer.errorCode === 'gift_already_redeemed' ? await findRedeemed(code) : 0;
    patch({ isPreviewing: false });
    if (added) return succeed(added);
    // Meanwhile another code may have been entered: the answer says nothing about that one.
    if (!isEntered(code)) return;
    patch(answer.success ? { preview: answer.data } : { messageKey: giftErrorKey(answer.errorCode) });
  }

  async function succeed(daysAdded: number): Promise<void> {
    unfinishedGiftCode.set('');
    patch({ daysAdded, preview: null });
    await refreshAccount();
    await queryClient.invalidateQueries({ queryKey: GIFTS_QUERY_KEY });
  }

  return {
    state,

    /** Begins with the code of the link that led here, or else with one that was kept for later. */
    async open(token: string | undefined): Promise<void> {
      const pending = await readPendingGiftCode().catch(() => null);
      const given = token || pending;
      if (!given) return;
      const { formatted, canonical } = parseGiftCodeInput(given);
      patch({ text: formatted });
      if (canonical) await previewCode(canonical);
      else if (given === pending) await forget();
    },

    enter(input: string): void {
      const { formatted, hasAmbiguousCharacters } = parseGiftCodeInput(input);
      const messageKey = hasAmbiguousCharacters ? 'gifts.ambiguousCharacters' : null;
      unfinishedGiftCode.set(formatted);
      patch({ text: formatted, preview: null, messageKey });
    },

    clear(): void {
      unfinishedGiftCode.set('');
      patch({ text: EMPTY_GIFT_CODE, preview: null, messageKey: null });
      void forget();
    },

    check(): void {
      const { canonical, hasAmbiguousCharacters } = parseGiftCodeInput(state.get().text);
      if (canonical) void previewCode(canonical);
      else
        patch({ messageKey: hasAmbiguousCharacters ? 'gifts.ambiguousCharacters' : 'gifts.codeIncomplete' });
    },

    async activate({ userRole, isGuestMode }: Redeemer): Promise<void> {
      const { text, preview, isRedeeming } = state.get();
      const code = normalizeGiftCode(text);
      if (!code || !preview || isRedeeming) return;
      patch({ isRedeeming: true, messageKey: null });
      try {
        // Whoever signs in on the way wants it for that account.
        await keepGiftCode(code, { isForAccount: false }).catch(() => undefined);
        if (userRole === 'child') {
          patch({ messageKey: giftErrorKey('invited_account_not_allowed') });
          return openAccountAccess('login');
        }
        if (isGuestMode || userRole === 'guest') return openAccountAccess('save');

        const outcome = await redeemGift(code, preview.days);
        if (typeof outcome !== 'number') {
          // Left waiting, one's own gift would be offered again at every start.
          if (outcome.errorCode === 'self_redeem_not_allowed') await forgetPendingCode(code);
          return patch({ messageKey: giftErrorKey(outcome.errorCode) });
        }
        await forgetPendingCode(code);
        await succeed(outcome);
      } catch {
        patch({ messageKey: giftErrorKey(undefined) });
      } finally {
        patch({ isRedeeming: false });
      }
    },
  };
}

function giftErrorKey(code: string | undefined): TextKey {
  const key = `gifts.errors.${code}`;
  return isTextKey(key) ? key : 'gifts.errors.generic';
}

/** Leaves another code alone: a link may have brought it later. */
async function forgetPendingCode(code: string): Promise<void> {
  const pending = await storage.getString(PENDING_KEY).catch(() => null);
  if (normalizeGiftCode(pending) === code) await forget();
}

/** A code that stays by accident is found to be of no use at the next start. */
function forget(): Promise<void> {
  return storage.remove(PENDING_KEY).catch(() => undefined);
}
