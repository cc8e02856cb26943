/*
 * Holds the one file that goes with the next support message, from the choice of a source until it
 * is handed to the conversation for sending. The file stands in the shared outbox, not in the
 * hook, so it outlasts the screen. Choosing takes two steps: `choose` notes the source and closes
 * the sheet, and `onSheetClosed` then opens the picker. A stored entry marks a pick under way, and
 * a file that comes back after a restart is taken only if that entry is found.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { outbox } from '@/messaging/support/outbox';
import { pickers } from '@/platform/pickers';
import type { PickAnswer, PickedFile, PickSource } from '@/platform/pickers/types';
import { analyticsService } from '@/telemetry/analyticsService';
import { useStore } from '@/tools/store';
import { messageOf } from '@/tools/thrown';
import { triggerHaptic } from '@/ui/haptics';
import { offerSystemSettings } from '@/screens/shared/offerSystemSettings';
import type { Conversation } from './conversation';

/**
 * 25 × 1024 × 1024 bytes; a file of exactly this size still passes.
 */
export const SUPPORT_ATTACHMENT_MAX_BYTES = 26_214_400;

/** A size that the picker doesn't tell is left to the service. */
export function isSupportAttachmentTooLarge({ fileSize }: PickedFile): boolean {
  return typeof fileSize === 'number' && fileSize > SUPPORT_ATTACHMENT_MAX_BYTES;
}

/** The file that goes with the next message. */
export function useAttachment(conversation: Conversation) {
  const { t } = useTranslation();
  const { file: picked, isSending, sent } = useStore(outbox);
  // A plain text sets `isSending` too, so a record with a file must also be on its way.
  const isUploading = isSending && sent.some(({ hasFile, state }) => hasFile && state === 'sending');
  const [isSheetOpen, setSheetOpen] = useState(false);
  // Refs, as the handlers need the value at once and nothing drawn depends on it.
  const chosen = useRef<PickSource | null>(null);
  const isPicking = useRef(false);

  // A new object drops the ticket and the finished upload that sending may have noted on the old
  // one; kept, they would send the earlier attachment in place of this file.
  const replace = (file: PickedFile | null) => outbox.patch({ file });
  const fail = (error: TextKey) => {
    conversation.showError(error);
    triggerHaptic('error');
  };

  const accept = (file: PickedFile) => {
    if (isSupportAttachmentTooLarge(file)) conversation.showError('supportChat.fileTooLarge');
    else replace(file);
  };
  // The effect runs once, yet a late file still meets the newest `conversation`.
  const acceptLate = useEffectEvent(accept);
  useEffect(() => {
    const isSameSession = storage.sameSession();
    void interruptedPick().then((file) => {
      // A file chosen in the meantime wins over the one that comes back.
      if (file && isSameSession() && !outbox.get().file) acceptLate(file);
    });
  }, []);

  const pick = async (source: PickSource) => {
    const report = (code: string, message: string) =>
      analyticsService.trackNow(
        'support_attachment_picker_error',
        { source, error_code: code, error_message: message },
        { status: 'failed', severity: 'warning' },
      );
    conversation.clearError();
    const isSameSession = storage.sameSession();
    try {
      const answer = await pickForAccount(source);
      // The account may have changed while the picker was open.
      if (answer.status === 'cancelled' || !isSameSession()) return;
      if (answer.status === 'picked') return accept(answer.file);
      report(answer.code, answer.message);
      const isClosed = answer.code === 'permission' && source !== 'files';
      fail(isClosed ? `supportChat.${source}Permission` : 'supportChat.attachError');
      if (isClosed && answer.isFinal) offerSystemSettings(t, { title: t(`supportChat.${source}Permission`) });
    } catch (error) {
      report('launch_failed', messageOf(error));
      fail('supportChat.attachError');
    }
  };

  const send = async (text: string) => {
    // Asks the outbox itself: `isSending` from the last render may be out of date at a quick
    // second press.
    if (!picked || outbox.get().isSending) return;
    if (isSupportAttachmentTooLarge(picked)) return fail('supportChat.fileTooLarge');
    // These two texts are used only when there is no ticket to join and one has to be begun.
    await conversation.sendFile(text, picked, {
      text: t('supportChat.attachMediaText'),
      subject: t('supportChat.attachMediaSubject'),
    });
  };

  return {
    picked,
    isUploading,
    remove() {
      replace(null);
      conversation.clearError();
    },
    send,
    isSheetOpen,
    openSheet: () => setSheetOpen(true),
    closeSheet: () => setSheetOpen(false),
    choose(source: PickSource) {
      if (isPicking.current) return;
      chosen.current = source;
      setSheetOpen(false);
    },
    /** A picker over a closing sheet would be closed with it. */
    async onSheetClosed() {
      const source = chosen.current;
      // Cleared at once, so that closing the sheet later without a choice opens nothing.
      chosen.current = null;
      if (!source || isPicking.current) return;
      isPicking.current = true;
      await pick(source);
      isPicking.current = false;
    },
  };
}

/** The system may end the application behind a picker. An entry of the account then tells whose file comes back. */
async function pickForAccount(source: PickSource): Promise<PickAnswer> {
  // Awaited, so that the entry is there before the picker can push the application out; a failed
  // write doesn't stop the pick.
  await storage.setString(APP_STORAGE_KEYS.supportPicking, source).catch(() => undefined);
  try {
    return await pickers.pick(source);
  } finally {
    storage.remove(APP_STORAGE_KEYS.supportPicking).catch(() => undefined);
  }
}

async function interruptedPick(): Promise<PickedFile | null> {
  try {
    const file = await pickers.interrupted();
    const isOwn = (await storage.getString(APP_STORAGE_KEYS.supportPicking)) !== null;
    // Removed whether or not a file came, so one entry vouches for one pick at most.
    await storage.remove(APP_STORAGE_KEYS.supportPicking);
    return isOwn ? file : null;
  } catch {
    // Whose it is can't be told: it is picked anew.
    return null;
  }
}

export type Attachment = ReturnType<typeof useAttachment>;
