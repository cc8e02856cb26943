/*
 * Draws a small chip that announces support replies and hands its press to the caller. One
 * animated value drives both the opacity and the upward slide when it appears. Users who prefer
 * reduced motion get the final state at once and no shrinking on press. The count affects the
 * spoken label and the badge but not the visible label.
 */
import { useEffect } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { fade, useAnimatedValue } from '@/ui/animation';
import { triggerHaptic } from '@/ui/haptics';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import { useReducedMotion } from '@/ui/useReducedMotion';

interface SupportReplyChipProps {
  count: number;
  /**
   * May be empty; the spoken label then uses the default subject.
   */
  subject: string;
  onPress: () => void;
}

export function SupportReplyChip({ count, subject, onPress }: SupportReplyChipProps) {
  const { t } = useTranslation();
  const { card, danger, dangerWash, ink, inkDim, isDark } = useRedesignTokens();
  const reduced = useReducedMotion();
  // Starting at 1 under reduced motion makes the first frame fully visible, before the effect has
  // run.
  const shown = useAnimatedValue(reduced ? 1 : 0);
  useEffect(() => {
    // Also covers the setting being switched on later, when the value may still be part of the way
    // to 1.
    if (reduced) {
      shown.setValue(1);
      return;
    }
    const animation = fade(shown, 1, 220);
    animation.start();
    // Stops a running fade on unmount or when the setting changes, so it cannot go on writing to
    // the value.
    return () => animation.stop();
  }, [reduced, shown]);

  // Halfway, at 0.5, the chip is half opaque and 3 points below its resting place; at 1 both
  // effects are done.
  const translateY = shown.interpolate({ inputRange: [0, 1], outputRange: [6, 0] });
  return (
    <Animated.View style={[styles.frame, { opacity: shown, transform: [{ translateY }] }]}>
      <Pressable
        role="button"
        aria-label={t('supportInbox.replyA11y', {
          count,
          subject: subject || t('supportChat.defaultSubject'),
        })}
        hitSlop={{ top: 7, bottom: 7 }}
        onPress={() => {
          // The haptic comes before the callback, so the touch is answered first whatever the
          // caller does.
          triggerHaptic('selection');
          onPress();
        }}
        style={({ pressed }) => [
          styles.chip,
          { backgroundColor: card, borderColor: `${danger}40`, shadowOpacity: isDark ? 0 : 0.08 },
          pressed && !reduced && styles.pressed,
        ]}
      >
        <View style={[styles.icon, { backgroundColor: dangerWash }]}>
          <SvgIcon name="headset" size={15} color={danger} />
          <View style={[styles.dot, { backgroundColor: danger, borderColor: card }]} />
        </View>
        <Text
          numberOfLines={1}
          maxFontSizeMultiplier={FONT_SCALE.dense}
          style={[styles.label, { color: ink }]}
        >
          {t('supportInbox.replyChip')}
        </Text>
        {count > 1 ? (
          <View style={[styles.badge, { backgroundColor: danger }]}>
            <Text maxFontSizeMultiplier={1} style={styles.badgeText}>
              {count > 99 ? '99+' : count}
            </Text>
          </View>
        ) : null}
        <SvgIcon name="chevron-right" size={13} color={inkDim} />
      </Pressable>
    </Animated.View>
  );
}

/**
 * The chip is 30 high and its hitSlop adds 7 above and below, which makes a touch area of 44. The
 * badge is hidden for a count of 1, shows 2 to 99 as they are and 100 as '99+'. Its text does not
 * scale with the system font, because the badge has a fixed height of 18.
 */
const styles = StyleSheet.create({
  frame: { maxWidth: 220, flexShrink: 1 },
  chip: {
    height: 30,
    paddingStart: 4,
    paddingEnd: 8,
    borderRadius: 15,
    borderWidth: StyleSheet.hairlineWidth,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    shadowColor: '#1C2940',
    shadowOffset: { width: 0, height: 2 },
    shadowRadius: 6,
    elevation: 1,
  },
  pressed: { transform: [{ scale: 0.96 }] },
  icon: { width: 22, height: 22, borderRadius: 11, alignItems: 'center', justifyContent: 'center' },
  dot: { position: 'absolute', top: -1, end: -1, width: 8, height: 8, borderRadius: 4, borderWidth: 1 },
  label: {
    flexShrink: 1,
    fontSize: 13,
    lineHeight: 18,
    fontWeight: '600',
    fontFamily: Fonts.bodySemibold,
  },
  badge: {
    minWidth: 18,
    height: 18,
    paddingHorizontal: 5,
    borderRadius: 9,
    alignItems: 'center',
    justifyContent: 'center',
  },
  badgeText: {
    color: '#FFFFFF',
    fontSize: 11,
    lineHeight: 14,
    fontWeight: '700',
    fontVariant: ['tabular-nums'],
  },
});
