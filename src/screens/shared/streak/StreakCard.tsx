/*
 * Draws a streak as a card: the day count with the record, the current week as seven boxes and,
 * for a broken streak, a notice. The state picks one set of colours, which the flame, the count
 * and the boxes share. weekOf turns the streak into marked days, with today taken from the clock
 * at render, and Day draws one of them. Nothing is loaded or kept here.
 */
import { StyleSheet, View } from 'react-native';
import { formatDate } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { CRCard } from '@/ui/CRCard';
import { CRChip } from '@/ui/CRChip';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { Fonts, radius } from '@/ui/tokens';
import { weekOf, type WeekDay } from './streak';
import type { Streak } from '@/api/endpoints/telemetry';
import { streakTone } from './tone';

/**
 * Must run from Monday to Sunday like the result of weekOf, since the two are matched by index. On
 * a Sunday getDay() gives 0, weekOf makes it (0 + 6) % 7 = 6, and that is 'weekSun'.
 */
const DAY_LABELS = ['weekMon', 'weekTue', 'weekWed', 'weekThu', 'weekFri', 'weekSat', 'weekSun'] as const;

export function StreakCard({ streak }: { streak: Streak }) {
  const { t } = useTranslation();
  const tokens = useRedesignTokens();
  const { current, best, state, protectedSince } = streak;
  const tone = streakTone(state, tokens);
  // Empty without a protection date, so that the record line then ends with the best count.
  const since = protectedSince ? t('streak.protectedSince', { date: formatDate(protectedSince) }) : '';
  // The count goes in so that the translation can fit its wording to the number; the number itself
  // is drawn apart, larger and in the streak's colour.
  const label = t('streak.daysInRowLabel', { count: current });
  return (
    <CRCard padding={16}>
      <View style={styles.head}>
        <View style={[styles.flame, { backgroundColor: tone.wash }]}>
          <SvgIcon name="flame" size={26} color={tone.color} />
        </View>
        <View style={styles.facts}>
          <Text style={[styles.label, { color: tokens.ink }]}>
            <Text style={[styles.count, { color: tone.color }]}>{current}</Text>
            {` ${label}`}
          </Text>
          <CRText style={styles.record}>{`${t('streak.record')}: ${best}${since}`}</CRText>
        </View>
        {state === 'record' ? <CRChip tone="warn">{t('streak.record')}</CRChip> : null}
      </View>
      <View style={styles.week}>
        {weekOf(streak).map((day, index) => (
          <Day key={index} label={t(`streak.${DAY_LABELS[index]!}`)} day={day} color={tone.color} />
        ))}
      </View>
      {state === 'broken' ? (
        <View style={[styles.broken, { backgroundColor: tokens.warnWash }]}>
          <CRText tone="primary">{t('streak.broken')}</CRText>
        </View>
      ) : null}
    </CRCard>
  );
}

/**
 * A marked box is filled and carries the tick, an unmarked one is sunken and faded. Today gets a
 * border in the streak's colour; on a marked box that equals the fill, so there the tick in the
 * paper colour and the bold label set today apart. The label may shrink to 0.6 of its size to stay
 * on one line.
 */
function Day({ label, day, color }: { label: string; day: WeekDay; color: string }) {
  const { sunken, inkDim, paper } = useRedesignTokens();
  const { isMarked, isToday } = day;
  return (
    <View style={styles.day}>
      <View
        style={[
          styles.box,
          isMarked ? { backgroundColor: color } : { backgroundColor: sunken, opacity: 0.55 },
          isToday && { borderWidth: 2, borderColor: color },
        ]}
      >
        {isMarked ? <SvgIcon name="shield-check" size={14} color={isToday ? paper : '#FFFFFF'} /> : null}
      </View>
      <Text
        numberOfLines={1}
        adjustsFontSizeToFit
        minimumFontScale={0.6}
        maxFontSizeMultiplier={1.1}
        style={[styles.dayLabel, { color: isToday ? color : inkDim, fontWeight: isToday ? '700' : '500' }]}
      >
        {label}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
  flame: { width: 48, height: 48, borderRadius: radius.md, alignItems: 'center', justifyContent: 'center' },
  facts: { flex: 1, minWidth: 150 },
  label: { fontSize: 15, lineHeight: 30, fontWeight: '600', fontFamily: Fonts.bodySemibold },
  count: { fontSize: 25, fontWeight: '700', fontFamily: Fonts.displayBold, fontVariant: ['tabular-nums'] },
  record: { fontSize: 13, lineHeight: 18 },
  week: { flexDirection: 'row', gap: 6, marginTop: 16 },
  day: { flex: 1, alignItems: 'center', gap: 5 },
  box: {
    alignSelf: 'stretch',
    height: 34,
    borderRadius: radius.sm,
    alignItems: 'center',
    justifyContent: 'center',
  },
  dayLabel: { maxWidth: '100%', fontSize: 11, lineHeight: 15, fontFamily: Fonts.body },
  broken: { marginTop: 14, padding: 12, borderRadius: radius.sm },
});
