import { useRef, useState } from 'react';
import { storage } from '@/core/storage';
import { useTranslation } from '@/i18n/useTranslation';
import { untilNothingIsSent } from '@/messaging/support/outbox';
import { describeManualBundleResult } from '@/telemetry/manualBundle';
import { useSendDiagnosticLogs } from '../shared/useSendDiagnosticLogs';
import type { Conversation } from './conversation';

/** Sends the technical report once the user has agreed, and its number into the conversation. */
export function useDiagnosticsOffer(conversation: Conversation) {
  const { t } = useTranslation();
  const [isAsking, setAsking] = useState(false);
  const [status, setStatus] = useState('');
  const isSameSession = useRef<() => boolean>(() => true);
  const { sending, send } = useSendDiagnosticLogs('support_chat', {
    async onResult(result) {
      if (!isSameSession.current()) return;
      setStatus(describeManualBundleResult(t, result).message);
      if (!result.ok) return;
      await untilNothingIsSent();
      if (!isSameSession.current()) return;
      void conversation.sendText(t('supportChat.diagnosticsMessage', { id: result.shortId }), {
        keepDraft: true,
      });
    },
  });
  const confirm = () => {
    isSameSession.current = storage.sameSession();
    // On a slow line it takes minutes, in which the user can go on writing.
    setAsking(false);
    setStatus(t('diagnosticsReport.sending'));
    void send();
  };
  return {
    isAsking,
    isSending: sending,
    status,
    ask: () => setAsking(true),
    dismiss: () => setAsking(false),
    confirm,
  };
}
