/*
 * Lays out a back button, a centred title and an empty space at the end. The button is rendered
 * even without `onBack`, but then it is invisible, disabled and hidden from screen readers, so it
 * still holds its place.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { useRedesignTokens } from './redesign';
import { SvgIcon } from './SvgIcon';
import { FONT_SCALE, Fonts } from './tokens';

interface CRTopBarProps {
  title?: string;
  onBack?: () => void;
}

/** The bar at the top of a stacked page. Without a way back the title stays where it is. */
export function CRTopBar({ title, onBack }: CRTopBarProps) {
  const { ink, line } = useRedesignTokens();
  const { t } = useTranslation();
  // A missing `onBack` is tested before `pressed`, so the hidden button keeps its opacity of 0 in
  // either state.
  return (
    <View style={styles.bar}>
      <Pressable
        role="button"
        aria-label={t('common.back')}
        aria-hidden={!onBack}
        disabled={!onBack}
        onPress={onBack}
        style={({ pressed }) => [
          styles.back,
          { borderColor: line, opacity: !onBack ? 0 : pressed ? 0.75 : 1 },
        ]}
      >
        <SvgIcon name="chevron-left" size={20} color={ink} />
      </Pressable>
      <Text role="heading" maxFontSizeMultiplier={FONT_SCALE.control} style={[styles.title, { color: ink }]}>
        {title}
      </Text>
      <View style={styles.trailing} />
    </View>
  );
}

/**
 * `trailing` must be as wide as `back`, or the title would sit off centre. In a bar 360 wide the
 * title gets 272 between two ends of 44, and its padding leaves 256 for the words.
 */
const styles = StyleSheet.create({
  bar: { minHeight: 44, flexDirection: 'row', alignItems: 'center' },
  back: {
    width: 44,
    height: 44,
    borderRadius: 22,
    borderWidth: StyleSheet.hairlineWidth,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: {
    flex: 1,
    paddingHorizontal: 8,
    textAlign: 'center',
    fontSize: 16,
    lineHeight: 21,
    fontWeight: '700',
    fontFamily: Fonts.bodySemibold,
  },
  trailing: { width: 44 },
});
