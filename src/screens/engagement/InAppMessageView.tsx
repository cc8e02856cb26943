/*
 * Draws one message in a modal, as a dialog for the fullscreen surface and as a sheet for any
 * other. The hook useInAppActions decides whether it may be closed and what a press leads to, and
 * it is the hook that receives onFinished. The view connects dismiss and activate to the modal,
 * the close button and up to two action buttons.
 */
import { StyleSheet, View } from 'react-native';
import type { InAppMessage } from '@/messaging/inAppMessages';
import { useInAppActions } from '@/messaging/useInAppActions';
import { CloseButton, MessageIcon, MessageImage } from '@/screens/shared/inAppMessages/messageParts';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import type { IconName } from '@/ui/SvgIcon';

interface InAppMessageViewProps {
  message: InAppMessage;
  onFinished: () => void;
}

/** A message in a window of its own: also one made for a page, when it was asked for by its key. */
export function InAppMessageView({ message, onFinished }: InAppMessageViewProps) {
  const { content, category } = message;
  const { primary, secondary } = content;
  // Use mayBeClosed and not the message's own dismissible flag: a message marked as not
  // dismissible can still be closed when it has no button, or once the link of its button has been
  // refused. Otherwise the user would be stuck in it.
  const { mayBeClosed, dismiss, activate } = useInAppActions(message, onFinished);
  const isDialog = message.surface === 'fullscreen';
  // A message without a title is announced by its body.
  const label = content.title || content.body;
  return (
    <AdaptiveModal
      visible
      variant={isDialog ? 'dialog' : 'sheet'}
      dismissible={mayBeClosed}
      scrollable
      accessibilityLabel={label}
      onClose={dismiss}
      footer={
        primary || secondary ? (
          <View style={styles.buttons}>
            {primary ? <CRButton title={primary.label} onPress={() => activate(primary)} /> : null}
            {secondary ? (
              <CRButton kind="ghost" size="md" title={secondary.label} onPress={() => activate(secondary)} />
            ) : null}
          </View>
        ) : null
      }
    >
      <View style={styles.content}>
        <View style={styles.top}>
          <MessageIcon text={content.icon} name={iconOf(category)} size={44} />
          {/* A sheet has a close button of its own. */}
          {isDialog && mayBeClosed ? <CloseButton size={40} onPress={dismiss} /> : null}
        </View>
        <MessageImage url={content.image_url} height={168} label={label} />
        {content.title ? (
          <CRTitle heading size="sm">
            {content.title}
          </CRTitle>
        ) : null}
        {content.body ? <CRText style={styles.body}>{content.body}</CRText> : null}
      </View>
    </AdaptiveModal>
  );
}

/**
 * The keys must be in lower case, because iconOf lowers the category before it looks it up.
 */
const ICONS = new Map<string, IconName>([
  ['security', 'shield'],
  ['vpn', 'shield'],
  ['subscription', 'credit-card'],
  ['billing', 'credit-card'],
  ['incident', 'activity'],
  ['service', 'activity'],
  ['gift', 'gift'],
]);

/**
 * 'Billing' gives 'credit-card', and a category that isn't listed, such as 'news', gives 'bell'.
 */
const iconOf = (category: string) => ICONS.get(category.toLowerCase()) ?? 'bell';

const styles = StyleSheet.create({
  content: { gap: 12 },
  top: { flexDirection: 'row', alignItems: 'flex-start', justifyContent: 'space-between' },
  body: { fontSize: 15, lineHeight: 22 },
  buttons: { gap: 10, marginTop: 20 },
});
