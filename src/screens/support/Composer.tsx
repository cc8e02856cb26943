/*
 * Holds the input row of the chat: attach, send a report, type and send. The text lives in a store
 * passed in from outside; typing goes out through onType and comes back through the store, so the
 * field shows what the store holds. The busy flags also come from the parent and decide which
 * buttons are off and which one shows a spinner.
 */
import { useEffect, useRef, type ReactNode } from 'react';
import { ActivityIndicator, Animated, Keyboard, StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { Text, TextInput, type TextInputRef } from '@/platform/text';
import { useStore, type Store } from '@/tools/store';
import { fade, useAnimatedValue } from '@/ui/animation';
import { triggerHaptic } from '@/ui/haptics';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import { useReducedMotion } from '@/ui/useReducedMotion';
import { ScaleButton } from './ScaleButton';

interface ComposerProps {
  /**
   * Passed as a store and not as a string, so the parent needn't render again for a new letter.
   */
  draft: Store<string>;
  onType: (text: string) => void;
  isSending: boolean;
  onSend: () => void;
  isReporting: boolean;
  onReport: () => void;
  hasAttachment: boolean;
  /** A line of its own shows that a file is on its way. */
  isUploading: boolean;
  onAttach: () => void;
}

/**
 * Limits typing, not the draft itself, which can arrive longer. With 5200 letters the field's
 * limit becomes 5200: nothing is cut, nothing can be added, and the counter reads 5200/5000.
 */
const MAX_LENGTH = 5000;
/**
 * The counter appears from this length on: nothing at 4499, 4500/5000 one letter later.
 */
const COUNTED_FROM = 4500;

/** The only part of the chat that is drawn anew with every letter. */
export function Composer(props: ComposerProps) {
  const { draft, onType, isSending, onSend, isReporting, onReport, hasAttachment, isUploading, onAttach } =
    props;
  const { t } = useTranslation();
  const { sunken, line, ink, inkDim, inkSoft, accent } = useRedesignTokens();
  const text = useStore(draft);
  const input = useRef<TextInputRef>(null);
  // Spaces and line breaks alone don't count as a message, but a file may go without text.
  const canSend = hasAttachment || text.trim() !== '';
  // A running report blocks a second one, yet leaves attaching and sending possible. A running
  // send blocks all three buttons.
  const isReportOff = isSending || isReporting;
  return (
    <View style={styles.row}>
      <ScaleButton
        label={t('supportChat.attachFileTitle')}
        disabled={isSending}
        onPress={() => {
          // Comes before onAttach, so the keyboard is already told to go when the parent reacts.
          Keyboard.dismiss();
          triggerHaptic('selection');
          onAttach();
        }}
        style={[styles.tool, { opacity: isSending ? 0.48 : 1 }]}
      >
        <SvgIcon name="paperclip" size={21} color={inkSoft} />
      </ScaleButton>
      <ScaleButton
        label={t('supportChat.diagnosticsButton')}
        disabled={isReportOff}
        onPress={() => {
          Keyboard.dismiss();
          onReport();
        }}
        style={[styles.tool, { opacity: isReportOff ? 0.48 : 1 }]}
      >
        <SvgIcon name="activity" size={21} color={inkSoft} />
      </ScaleButton>
      <Pressable
        accessible={false}
        tabIndex={-1}
        onPress={() => input.current?.focus()}
        style={[styles.field, { backgroundColor: sunken, borderColor: line }]}
      >
        <TextInput
          ref={input}
          multiline
          value={text}
          onChangeText={onType}
          // Android would cut off the end of a text that grew by what came back into the field.
          maxLength={Math.max(MAX_LENGTH, text.length)}
          placeholder={t('supportChat.messagePlaceholder')}
          aria-label={t('supportChat.messagePlaceholder')}
          placeholderTextColor={inkDim}
          selectionColor={accent}
          cursorColor={accent}
          maxFontSizeMultiplier={FONT_SCALE.control}
          style={[styles.input, { color: ink }]}
        />
        {text.length >= COUNTED_FROM ? (
          <Text style={[styles.counter, { color: inkDim }]}>{`${text.length}/${MAX_LENGTH}`}</Text>
        ) : null}
      </Pressable>
      <Dimmed isOn={canSend}>
        <ScaleButton
          label={t('supportChat.send')}
          disabled={!canSend || isSending}
          leavesFocus
          onPress={onSend}
          style={{ backgroundColor: accent }}
        >
          {isSending && !isUploading ? (
            <ActivityIndicator size="small" color="#FFFFFF" />
          ) : (
            <SvgIcon name="send" size={19} color="#FFFFFF" />
          )}
        </ScaleButton>
      </Dimmed>
    </View>
  );
}

/**
 * Fades the send button according to whether there is something to send. A running send doesn't
 * dim it by itself, so its spinner stays clearly visible as long as canSend holds.
 */
function Dimmed({ isOn, children }: { isOn: boolean; children: ReactNode }) {
  const reduced = useReducedMotion();
  // Starts at the value that fits the first render, so the button doesn't fade in when the chat
  // opens.
  const opacity = useAnimatedValue(isOn ? 1 : 0.35);
  useEffect(() => {
    const animation = fade(opacity, isOn ? 1 : 0.35, reduced ? 0 : 150);
    animation.start();
    // Stops the old fade before the next one begins or the component goes away. Quick changes
    // between empty and filled would otherwise leave two fades behind one value.
    return () => animation.stop();
  }, [isOn, reduced, opacity]);
  return <Animated.View style={{ opacity }}>{children}</Animated.View>;
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 4 },
  // Two of them and the field fit on a narrow phone.
  tool: { width: 40 },
  field: {
    flex: 1,
    minWidth: 0,
    minHeight: 44,
    marginEnd: 6,
    // Of the frame, not of the text: what is scrolled would be cut at the rounded edge.
    paddingHorizontal: 14,
    paddingVertical: 10,
    borderRadius: 22,
    borderWidth: StyleSheet.hairlineWidth,
    justifyContent: 'center',
  },
  input: { maxHeight: 88, padding: 0, fontSize: 16, lineHeight: 22, fontFamily: Fonts.body },
  counter: { alignSelf: 'flex-end', fontSize: 11, lineHeight: 14, fontFamily: Fonts.body },
});
