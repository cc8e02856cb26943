/*
 * Draws the pieces that surround the chat's messages: topics to tap, an error with a way to retry,
 * the notice for a closed ticket and the shimmering bubbles of a loading chat. The components keep
 * no state of their own. Texts come from props or translations, colours mostly from the redesign
 * tokens, and a press goes back to the caller through a callback. When each of them is on the
 * screen is the caller's decision.
 */
import { ScrollView, StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { Shimmer } from '@/ui/Shimmer';
import { SvgIcon } from '@/ui/SvgIcon';
import { layout } from '@/ui/tokens';
import { useWideLayout } from '@/ui/useWideLayout';
import { AgentAvatar } from './AgentAvatar';

/** What stands between the messages and the keyboard, or in the messages' place. */

const TOPICS = [
  'supportChat.quickVpn',
  'supportChat.quickPayment',
  'supportChat.quickDevice',
  'supportChat.quickOther',
] as const;

/**
 * Picking hands over the translated text, not its key, so the caller gets words in the user's
 * language. The opacity for disabled is chosen before the pressed state is looked at, so a dimmed
 * topic stays at 0.48 under a finger.
 */
export function QuickReplies({ disabled, onPick }: { disabled: boolean; onPick: (text: string) => void }) {
  const { t } = useTranslation();
  const { accentInk, accentWash } = useRedesignTokens();
  const { isWide } = useWideLayout();
  const topics = TOPICS.map((key) => (
    <Pressable
      key={key}
      role="button"
      aria-disabled={disabled}
      disabled={disabled}
      onPress={() => onPick(t(key))}
      style={({ pressed }) => [
        styles.topic,
        { backgroundColor: accentWash, opacity: disabled ? 0.48 : pressed ? 0.75 : 1 },
      ]}
    >
      <CRText strong style={{ color: accentInk }}>
        {t(key)}
      </CRText>
    </Pressable>
  ));
  if (isWide) return <View style={styles.topicRows}>{topics}</View>;
  // On a narrow screen the topics stay on one line and scroll sideways. With "handled" a tap on a
  // topic counts as a pick even while the keyboard is open; by default the first tap would just
  // close the keyboard.
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={styles.topics}
      contentContainerStyle={styles.topicRow}
    >
      {topics}
    </ScrollView>
  );
}

/**
 * The retry button is at least 32 high and hitSlop adds 8 above and below, which gives 48 to touch
 * without a taller banner. The message fills the remaining width, so a long one wraps instead of
 * pushing the button out.
 */
export function ErrorBanner({ message, onRetry }: { message: string; onRetry: () => void }) {
  const { t } = useTranslation();
  const { danger, dangerWash } = useRedesignTokens();
  return (
    <LiveRegion role="alert" style={[styles.banner, { backgroundColor: dangerWash }]}>
      <SvgIcon name="alert-circle" size={18} color={danger} />
      <CRText tone="danger" style={styles.fill}>
        {message}
      </CRText>
      <Pressable role="button" onPress={onRetry} hitSlop={8} style={styles.retry}>
        <CRText tone="danger" strong>
          {t('common.retry')}
        </CRText>
      </Pressable>
    </LiveRegion>
  );
}

export function ClosedBanner({ onNew }: { onNew: () => void }) {
  const { t } = useTranslation();
  const { good, goodWash } = useRedesignTokens();
  return (
    <View style={styles.closed}>
      <View style={styles.closedRow}>
        <View style={[styles.check, { backgroundColor: goodWash }]}>
          <SvgIcon name="check" size={18} color={good} />
        </View>
        <View style={styles.fill}>
          <CRText tone="primary" strong>
            {t('supportChat.ticketClosed')}
          </CRText>
          <CRText>{t('supportChat.closedHint')}</CRText>
        </View>
      </View>
      <CRButton size="md" title={t('supportChat.newTicket')} onPress={onNew} />
    </View>
  );
}

export function ChatPlaceholder() {
  const { t } = useTranslation();
  // The outer view is one accessible element with the loading label, so a screen reader says that
  // once instead of stepping through empty bubbles.
  return (
    <View accessible aria-label={t('common.loading')} style={styles.placeholder}>
      <View style={styles.agentSide}>
        <AgentAvatar />
        <Shimmer width="62%" height={62} borderRadius={19} />
      </View>
      <Shimmer width="52%" height={44} borderRadius={19} style={styles.userSide} />
      <View style={styles.agentSide}>
        <AgentAvatar />
        <Shimmer width="70%" height={80} borderRadius={19} />
      </View>
    </View>
  );
}

/**
 * The negative margin of topics cancels the screen's side padding, and topicRow gives the same
 * amount back inside the scroller. Change one alone and the first topic no longer lines up with
 * the rest. A ScrollView grows by default; flexGrow 0 keeps it as tall as its topics.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  // What doesn't fit goes on to the screen's edge.
  topics: { flexGrow: 0, marginHorizontal: -layout.screenPaddingH },
  topicRow: { gap: 8, paddingHorizontal: layout.screenPaddingH },
  topicRows: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  topic: { minHeight: 40, paddingHorizontal: 14, borderRadius: 20, justifyContent: 'center' },
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 14,
    paddingVertical: 8,
    borderRadius: 14,
  },
  retry: { minHeight: 32, justifyContent: 'center' },
  closed: { gap: 12 },
  closedRow: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  check: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center' },
  placeholder: { flex: 1, gap: 14, padding: 22 },
  agentSide: { flexDirection: 'row', alignItems: 'flex-end', gap: 8 },
  userSide: { alignSelf: 'flex-end' },
});
