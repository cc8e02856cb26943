/*
 * Draws a banner that counts down the days of a trial and, at zero, changes to an ended or
 * no-subscription message. The caller supplies the number of days and handles the press; nothing
 * is counted here. Guest mode matters only once the count is zero.
 */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { CRCard } from '@/ui/CRCard';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts } from '@/ui/tokens';

interface TrialCountdownBannerProps {
  daysLeft: number;
  /**
   * Counts as true when left out, so a signed-in account has to pass false to get its own texts.
   */
  isGuestMode?: boolean;
  onPress: () => void;
}

/**
 * Memoised with a shallow comparison, so the caller has to keep onPress stable for a render to be
 * skipped.
 */
export const TrialCountdownBanner = memo(function TrialCountdownBanner(props: TrialCountdownBannerProps) {
  const { daysLeft, isGuestMode = true, onPress } = props;
  const { t } = useTranslation();
  const { warn, warnWash, theme, isDark } = useRedesignTokens();
  // Exactly zero selects the ended texts. The caller must not pass a negative number, which would
  // be put into the countdown.
  const hasEnded = daysLeft === 0;
  // With 3 days left the text gets the number 3 and the word for days in the form that fits 3. At
  // 0, a guest sees trialEnded and others see noSubscription.
  const title = !hasEnded
    ? t('homeComponents.trialLeft', { n: daysLeft, days: t('common.day', { count: daysLeft }) })
    : t(isGuestMode ? 'homeComponents.trialEnded' : 'home.noSubscription');
  // Both conditions are needed: a guest keeps the trial subtitle even after the end.
  const subtitle = t(hasEnded && !isGuestMode ? 'home.choosePlan' : 'homeComponents.trialSub');
  return (
    <Pressable role="button" onPress={onPress} style={({ pressed }) => pressed && styles.pressed}>
      <CRCard padding={14} style={[styles.card, { borderColor: `${warn}55` }]}>
        <View
          style={[
            styles.icon,
            { backgroundColor: isDark ? `${warn}33` : warnWash, borderColor: `${warn}40` },
          ]}
        >
          <SvgIcon name="zap" size={18} color={warn} />
        </View>
        <View style={styles.texts}>
          <Text numberOfLines={2} style={[styles.title, { color: theme.textPrimary }]}>
            {title}
          </Text>
          <Text numberOfLines={2} style={[styles.subtitle, { color: theme.textSecondary }]}>
            {subtitle}
          </Text>
        </View>
        <Text maxFontSizeMultiplier={FONT_SCALE.dense} style={[styles.action, { color: warn }]}>
          {t('common.plansCta')}
        </Text>
      </CRCard>
    </Pressable>
  );
});

const styles = StyleSheet.create({
  pressed: { opacity: 0.85 },
  card: { flexDirection: 'row', alignItems: 'center', gap: 10, borderWidth: 1 },
  icon: {
    width: 36,
    height: 36,
    borderRadius: 12,
    borderWidth: StyleSheet.hairlineWidth,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: { flex: 1, gap: 2 },
  title: { fontSize: 15, lineHeight: 20, fontWeight: '600', fontFamily: Fonts.bodySemibold },
  subtitle: { fontSize: 13, lineHeight: 18, fontFamily: Fonts.body },
  action: { fontSize: 13, lineHeight: 18, fontWeight: '700', fontFamily: Fonts.bodySemibold },
});
