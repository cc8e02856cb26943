/*
 * Draws one conversation with the support desk and joins its parts. useConversation makes the
 * conversation object, opens what the route names and keeps asking for news while the screen has
 * focus. SupportChat reads two stores, the conversation's own and the shared outbox, and derives
 * from them what the head, the list, the foot and the overlays show. What the user does goes back
 * through methods of the conversation, the attachment or the report, and the outcome returns
 * through the stores. The account id keys all of it, so a change of user starts from nothing.
 */
import {
  StackActions,
  useFocusEffect,
  useNavigation,
  useRoute,
  type RouteProp,
} from '@react-navigation/native';
import { useCallback, useEffect, useState } from 'react';
import { View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { openOutbox, outbox } from '@/messaging/support/outbox';
import type { RouteParams } from '@/navigation/routes';
import { useAuth } from '@/session/useAuth';
import { useStore } from '@/tools/store';
import { AccountActionDialog } from '@/ui/AccountActionDialog';
import { CRListScreen } from '@/ui/CRListScreen';
import { CRText } from '@/ui/CRText';
import { LiveRegion } from '@/ui/LiveRegion';
import { useEachLook } from '@/ui/useEachLook';
import { openAttachmentOutside } from './attachmentAddress';
import { AttachmentLine } from './AttachmentLine';
import { AttachSheet } from './AttachSheet';
import { ChatHeader } from './ChatHeader';
import { ChatPlaceholder, ClosedBanner, ErrorBanner, QuickReplies } from './chatNotes';
import type { OpenAttachment } from './ChatRow';
import { pendingIn } from './chatRows';
import { Composer } from './Composer';
import { activeTicketOf, createConversation, type Conversation } from './conversation';
import { ImageViewer } from './ImageViewer';
import { MessageList } from './MessageList';
import { TicketActions } from './TicketActions';
import { useAttachment } from './useAttachment';
import { useDiagnosticsOffer } from './useDiagnosticsOffer';

const POLL_MS = 10_000;

/** Where the user and the support desk write to each other. */
export function SupportChatScreen() {
  const { user } = useAuth();
  // Another account may sign in under the chat, and must find nothing of this one.
  return <SupportChat key={user?.id} />;
}

function SupportChat() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const conversation = useConversation();
  const state = useStore(conversation.store);
  const { ticket, isLoading, isRefreshing, isClosing, sent } = state;
  const { sent: onTheirWay, isSending, error: sendError } = useStore(outbox);
  // One banner serves both stores. An error of the conversation comes first, and one from sending
  // shows only while there is no other.
  const error = state.error ?? sendError;
  // Messages still on their way are appended to the loaded ones, so they stand at the end of the
  // chat. They also count for isNew, which turns false as soon as the first one is sent.
  const messages = [...state.messages, ...pendingIn(ticket, onTheirWay)];
  const isClosed = ticket?.status === 'closed';
  // No ticket is without a message: an empty one couldn't be loaded.
  const isNew = state.isTicketKnown && !ticket && messages.length === 0;
  const report = useDiagnosticsOffer(conversation);
  const [areActionsOpen, setActionsOpen] = useState(false);
  const { viewed, openAttachment, closeViewer, failViewer } = useAttachmentViewer(conversation);

  const attachment = useAttachment(conversation);

  /** Whatever else stands in the field stays there. */
  const sendText = (text: string) => {
    // Read at the moment of sending, not at the last draw. With “Since the update” in the field
    // and the topic “Other” picked, keepDraft is true. When the field's own text is sent, draft
    // and text are equal, so it is false and the field may be emptied.
    const draft = conversation.draft.get();
    return conversation.sendText(text, { keepDraft: draft !== '' && draft !== text });
  };
  // A picked file takes the text along with it. Whoever passes false sends the text alone even
  // while a file is picked; conversation.retry is given this function and can choose.
  const send = (text: string, hasFile = true) =>
    hasFile && attachment.picked ? attachment.send(text) : sendText(text);
  // The sheet stays until closing has settled, so that its button can show the progress.
  const closeTicket = async () => {
    await conversation.close();
    setActionsOpen(false);
  };
  // The head gets undefined while the ticket isn't known yet, and null once it is known that there
  // is none. The foot stays empty while loading, so nobody writes before it is clear where the
  // text belongs. A closed ticket has a banner in place of the composer; its button replaces the
  // route, so going back doesn't lead to the closed chat. The list is keyed by the ticket and
  // starts anew when that changes, also when a new conversation gets its first ticket.
  return (
    <CRListScreen
      keyboardAware
      head={
        <ChatHeader
          ticket={state.isTicketKnown ? ticket : undefined}
          onBack={() => navigation.goBack()}
          onActions={activeTicketOf(state) ? () => setActionsOpen(true) : undefined}
        />
      }
      foot={
        isLoading ? null : (
          <View style={{ gap: 10 }}>
            {isNew ? <QuickReplies disabled={isSending} onPick={(text) => void sendText(text)} /> : null}
            {error ? <ErrorBanner message={t(error)} onRetry={() => void conversation.retry(send)} /> : null}
            {isClosed ? (
              <ClosedBanner
                onNew={() => navigation.dispatch(StackActions.replace('SupportChat', { forceNew: true }))}
              />
            ) : (
              <>
                {report.status ? (
                  <LiveRegion>
                    <CRText>{report.status}</CRText>
                  </LiveRegion>
                ) : null}
                <AttachmentLine attachment={attachment} />
                <Composer
                  draft={conversation.draft}
                  onType={conversation.type}
                  isSending={isSending}
                  onSend={() => void send(conversation.draft.get())}
                  isReporting={report.isSending}
                  onReport={report.ask}
                  hasAttachment={attachment.picked !== null}
                  isUploading={attachment.isUploading}
                  onAttach={attachment.openSheet}
                />
              </>
            )}
          </View>
        )
      }
      overlay={
        <>
          <TicketActions
            visible={areActionsOpen}
            ticket={ticket}
            isClosing={isClosing}
            onCloseTicket={() => void closeTicket()}
            onClose={() => setActionsOpen(false)}
          />
          <AccountActionDialog
            visible={report.isAsking}
            title={t('supportChat.diagnosticsButton')}
            message={t('supportChat.diagnosticsConsent')}
            action={t('supportChat.diagnosticsSend')}
            onClose={report.dismiss}
            onConfirm={report.confirm}
          />
          <AttachSheet attachment={attachment} isSending={isSending} />
          {viewed ? <ImageViewer address={viewed} onClose={closeViewer} onFailed={failViewer} /> : null}
        </>
      }
    >
      {(frame) =>
        isLoading ? (
          <ChatPlaceholder />
        ) : (
          <MessageList
            key={ticket?.id}
            isNew={isNew}
            messages={messages}
            sent={sent}
            refreshing={isRefreshing}
            onRefresh={() => void conversation.refresh()}
            onOpenAttachment={openAttachment}
            frame={frame}
          />
        )
      }
    </CRListScreen>
  );
}

/** The conversation that the route names, kept up to date while the screen is in front. */
function useConversation(): Conversation {
  const { params } = useRoute<RouteProp<RouteParams, 'SupportChat'>>();
  const forceNew = params?.forceNew === true;
  // Either spelling of the parameter will do, and a number becomes text: 42 gives “42”. With
  // neither, the result is an empty string.
  const ticketId = String(params?.ticketId || params?.ticket_id || '');
  const navigation = useNavigation();
  // Made once for each mount and kept in state, so that the effects below don't start again. It
  // gets a function instead of a value because focus has to be asked for when an answer arrives,
  // not when the chat was opened.
  const [conversation] = useState(() => createConversation(() => navigation.isFocused()));
  // Runs again if the route names another ticket. The void matters: an effect may return only a
  // cleanup, and open gives a promise.
  useEffect(() => void conversation.open({ ticketId, forceNew }), [conversation, ticketId, forceNew]);
  // No void here, unlike its neighbours: what attend returns goes to React as the cleanup.
  useEffect(() => conversation.attend(), [conversation]);
  useEachLook(conversation.look);
  // A message may lead to where the user is already.
  useEffect(() => void conversation.look(), [conversation, params]);
  // A guest who signs in here goes on writing.
  const { user } = useAuth();
  useEffect(() => void openOutbox(), [user]);
  useFocusEffect(
    useCallback(() => {
      // Runs from focus to blur, so a chat beneath another screen asks for nothing. The callback
      // is memoised because a new one on every draw would restart the timer, and frequent draws
      // could then keep it from ever firing.
      const timer = setInterval(() => void conversation.poll(), POLL_MS);
      return () => clearInterval(timer);
    }, [conversation]),
  );
  return conversation;
}

function useAttachmentViewer(conversation: Conversation) {
  const [viewed, setViewed] = useState<string | null>(null);
  // Stays the same function between draws, so that typing, which may redraw the screen, doesn't
  // hand the list a changed prop.
  const openAttachment = useCallback<OpenAttachment>(
    (address, isImage) => {
      // Without an address there is nothing to open, and the press does nothing.
      if (!address) return;
      if (isImage) setViewed(address);
      else
        openAttachmentOutside(address).catch(() =>
          conversation.showError('supportChat.openAttachmentFailed'),
        );
    },
    [conversation],
  );
  const closeViewer = () => setViewed(null);
  // The viewer goes first, since the error appears in the foot of the chat behind it.
  const failViewer = () => {
    closeViewer();
    conversation.showError('supportChat.openAttachmentFailed');
  };
  return { viewed, openAttachment, closeViewer, failViewer };
}
