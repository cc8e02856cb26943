import { useRef, useState } from 'react';
import { apiService } from '@/api/apiService';
import type { SupportTicket } from '@/api/endpoints/support';
import { useTranslation } from '@/i18n/useTranslation';
import { pickers } from '@/platform/pickers';
import type { PickedFile, PickSource } from '@/platform/pickers/types';
import { isSameTicket } from '@/queries/support';
import { analyticsService } from '@/telemetry/analyticsService';
import { triggerHaptic } from '@/ui/haptics';
import type { Conversation } from './conversation';

export const SUPPORT_ATTACHMENT_MAX_BYTES = 26_214_400;

/** A size that the picker doesn't tell is left to the service. */
export function isSupportAttachmentTooLarge({ fileSize }: PickedFile): boolean {
  return typeof fileSize === 'number' && fileSize > SUPPORT_ATTACHMENT_MAX_BYTES;
}

/** The file that goes with the next message. */
export function useAttachment(conversation: Conversation) {
  const { t } = useTranslation();
  const [picked, setPicked] = useState<PickedFile | null>(null);
  const [isUploading, setUploading] = useState(false);
  const [isSheetOpen, setSheetOpen] = useState(false);
  const chosen = useRef<PickSource | null>(null);
  const isPicking = useRef(false);
  /** What went up already, while its message hasn't. */
  const uploaded = useRef<{ ticketId: SupportTicket['id']; id: string | number } | null>(null);

  const replace = (file: PickedFile | null) => {
    uploaded.current = null;
    setPicked(file);
  };
  const fail = (error: string) => {
    conversation.showError(error);
    triggerHaptic('error');
  };

  const pick = async (source: PickSource) => {
    const report = (code: string, message: string) =>
      analyticsService.trackNow(
        'support_attachment_picker_error',
        { source, error_code: code, error_message: message },
        { status: 'failed', severity: 'warning' },
      );
    conversation.showError(null);
    try {
      const answer = await pickers.pick(source);
      if (answer.status === 'cancelled') return;
      if (answer.status === 'picked') {
        if (isSupportAttachmentTooLarge(answer.file)) conversation.showError('supportChat.fileTooLarge');
        else replace(answer.file);
        return;
      }
      report(answer.code, answer.message);
      const isClosed = answer.code === 'permission' && source !== 'files';
      fail(isClosed ? `supportChat.${source}Permission` : 'supportChat.attachError');
    } catch (error) {
      report('launch_failed', error instanceof Error ? error.message : String(error));
      fail('supportChat.attachError');
    }
  };

  const upload = async (ticket: SupportTicket, { uri, fileName, type }: PickedFile) => {
    const earlier = uploaded.current;
    if (earlier && isSameTicket(earlier.ticketId, ticket.id)) return earlier.id;
    const { data } = await apiService.uploadSupportAttachment(ticket.id, {
      uri,
      name: fileName || 'attachment',
      type: type || 'application/octet-stream',
    });
    if (!data) return null;
    uploaded.current = { ticketId: ticket.id, id: data.id };
    return data.id;
  };

  const send = async () => {
    if (!picked || conversation.store.get().isSending) return;
    if (isSupportAttachmentTooLarge(picked)) return fail('supportChat.fileTooLarge');
    setUploading(true);
    const isSent = await conversation.sendFile((ticket) => upload(ticket, picked), {
      text: t('supportChat.attachMediaText'),
      subject: t('supportChat.attachMediaSubject'),
    });
    setUploading(false);
    if (isSent) replace(null);
  };

  return {
    picked,
    isUploading,
    remove: () => replace(null),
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
      chosen.current = null;
      if (!source || isPicking.current) return;
      isPicking.current = true;
      await pick(source);
      isPicking.current = false;
    },
  };
}

export type Attachment = ReturnType<typeof useAttachment>;
