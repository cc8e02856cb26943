/*
 * Shows a message as a compact card: icon, texts and up to two links, each part only if the
 * message has it. The links and the close button go through `useInAppActions`, which also gets
 * `onFinished`, so the banner never removes itself; its owner does.
 */
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import type { InAppMessage } from '@/messaging/inAppMessages';
import { useInAppActions } from '@/messaging/useInAppActions';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';
import { CloseButton, MessageIcon, TextButton } from './messageParts';

interface InAppBannerProps {
  message: InAppMessage;
  onFinished: () => void;
  style?: StyleProp<ViewStyle>;
}

/** A quiet line at the top of a page; what it offers are links. */
export function InAppBanner({ message, onFinished, style }: InAppBannerProps) {
  const { content } = message;
  const { primary, secondary } = content;
  const { dismiss, activate } = useInAppActions(message, onFinished);
  // Keeps the first line of text clear of the close button. That is the title or, without one, the
  // body; a body below a title uses the full width.
  const beside = content.dismissible && styles.besideClose;
  return (
    <CRCard padding={14} style={[styles.banner, style]}>
      <MessageIcon text={content.icon} name="info" size={32} />
      <View style={styles.texts}>
        {content.title ? (
          <CRText strong tone="primary" style={beside}>
            {content.title}
          </CRText>
        ) : null}
        {content.body ? (
          <CRText style={[styles.detail, !content.title && beside]}>{content.body}</CRText>
        ) : null}
        {primary || secondary ? (
          <View style={styles.links}>
            {primary ? (
              <TextButton tone="accent" title={primary.label} onPress={() => activate(primary)} />
            ) : null}
            {secondary ? <TextButton title={secondary.label} onPress={() => activate(secondary)} /> : null}
          </View>
        ) : null}
      </View>
      {content.dismissible ? <CloseButton onPress={dismiss} style={styles.close} /> : null}
    </CRCard>
  );
}

/**
 * The close button is positioned absolutely and takes no room in the row, hence the 36 of
 * `besideClose`. If the button grows or moves, that number has to follow. The negative margin of
 * `links` pulls the card's lower edge up by 10.
 */
const styles = StyleSheet.create({
  banner: { flexDirection: 'row', alignItems: 'flex-start', gap: 12 },
  texts: { flex: 1, gap: 2 },
  close: { position: 'absolute', top: 10, end: 10 },
  besideClose: { paddingEnd: 36 },
  detail: { fontSize: 13, lineHeight: 18 },
  links: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 16, marginBottom: -10 },
});
