/*
 * Shows a message as a full card: picture on top, then icon and text with the close button, then
 * the buttons. With a title, the body goes below that row over the full width; without one, it
 * takes the title's place beside the icon. Presses are handled by `useInAppActions`, and the owner
 * takes the card away through `onFinished`.
 */
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import type { InAppMessage } from '@/messaging/inAppMessages';
import { useInAppActions } from '@/messaging/useInAppActions';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';
import { Fonts } from '@/ui/tokens';
import { CloseButton, MessageIcon, MessageImage } from './messageParts';

interface InAppCardProps {
  message: InAppMessage;
  onFinished: () => void;
  /**
   * Applied after the card's own style, so the page can override the gap.
   */
  style?: StyleProp<ViewStyle>;
}

/** A card among those of a page, with a picture and buttons where the message has them. */
export function InAppCard({ message, onFinished, style }: InAppCardProps) {
  const { content } = message;
  // Either may be missing, and the row of buttons is left out when both are, so no empty gap
  // remains.
  const { primary, secondary } = content;
  const { dismiss, activate } = useInAppActions(message, onFinished);
  return (
    <CRCard padding={14} style={[styles.card, style]}>
      <MessageImage onPage url={content.image_url} height={120} />
      <View style={styles.row}>
        <MessageIcon text={content.icon} name="bell" size={40} />
        <View style={styles.texts}>
          {content.title ? (
            <CRText tone="primary" style={styles.title}>
              {content.title}
            </CRText>
          ) : null}
          {content.title ? null : <CRText>{content.body}</CRText>}
        </View>
        {content.dismissible ? <CloseButton onPress={dismiss} /> : null}
      </View>
      {content.title && content.body ? <CRText>{content.body}</CRText> : null}
      {primary || secondary ? (
        <View style={styles.buttons}>
          {primary ? (
            <CRButton
              size="md"
              title={primary.label}
              onPress={() => activate(primary)}
              style={styles.button}
            />
          ) : null}
          {secondary ? (
            <CRButton
              kind="ghost"
              size="md"
              title={secondary.label}
              onPress={() => activate(secondary)}
              style={styles.button}
            />
          ) : null}
        </View>
      ) : null}
    </CRCard>
  );
}

/**
 * With `flex: 1`, two buttons share the width equally and a single one fills it. The same on
 * `texts` pushes the close button to the end of the row. Unlike the banner's, that button is part
 * of the row, so no padding is reserved for it.
 */
const styles = StyleSheet.create({
  card: { gap: 12 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1 },
  title: { fontSize: 16, lineHeight: 22, fontWeight: '700', fontFamily: Fonts.bodySemibold },
  buttons: { flexDirection: 'row', gap: 8 },
  button: { flex: 1 },
});
