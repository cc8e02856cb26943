/*
 * Shows the supported languages in a sheet and applies the one that is pressed. A press goes
 * through `choose`, which awaits `setLanguage`: success closes the sheet and may ask for a
 * restart, failure leaves it open with a banner. Choices are numbered, so that when several
 * overlap only the latest one decides what the sheet does.
 */
import { useRef, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { i18n } from '@/i18n/i18n';
import { useLanguage } from '@/i18n/LanguageProvider';
import { formatLanguageLabel, isRTL, type LanguageOption } from '@/i18n/languages';
import { useTranslation } from '@/i18n/useTranslation';
import { showAlert } from '@/platform/alerts';
import { useWindowMetrics } from '@/platform/appearance';
import { Text } from '@/platform/text';
import { AdaptiveModal } from './AdaptiveModal';
import { CRButton } from './CRButton';
import { CRText } from './CRText';
import { CRTitle } from './CRTitle';
import { InlineBanner } from './InlineBanner';
import { useRedesignTokens } from './redesign';
import { SvgIcon } from './SvgIcon';
import { FONT_SCALE, Fonts, radius } from './tokens';

interface LanguageSheetProps {
  visible: boolean;
  onClose: () => void;
}

export function LanguageSheet({ visible, onClose }: LanguageSheetProps) {
  const { language, supportedLanguages, setLanguage } = useLanguage();
  const { t } = useTranslation();
  const { height } = useWindowMetrics();
  const [failed, setFailed] = useState(false);
  // The number of the latest choice. It is a ref so that a pending `choose` reads the current
  // number after its await, and not the one from its own render.
  const choices = useRef(0);

  // Clears the failure as well, since the state survives while the sheet is merely not visible and
  // the banner would be there on the next opening.
  const close = () => {
    setFailed(false);
    onClose();
  };
  // If German is pressed and then French while German is loading, they get the numbers 1 and 2.
  // When German finishes, 1 is no longer the latest and it returns quietly; French closes the
  // sheet.
  const choose = async (code: string) => {
    const choice = ++choices.current;
    setFailed(false);
    // Declared outside the `try`, so that only an error of `setLanguage` counts as a failed
    // choice, and not one from closing or from the alert.
    let restartNeeded: boolean;
    try {
      restartNeeded = await setLanguage(code);
    } catch {
      // The failure of an outdated choice is not shown, because it says nothing about the one that
      // replaced it.
      if (choice === choices.current) setFailed(true);
      return;
    }
    // A later choice is still loading, and closes the sheet.
    if (choice !== choices.current) return;
    // Comes before the alert, so that the sheet is already told to close when the alert appears.
    close();
    // Looked up only now, so that the alert speaks the new language.
    if (restartNeeded) {
      // When a restart is needed to go from Arabic to German, the alert has a title and no body.
      showAlert(
        i18n.t('settings.restartForDirectionTitle'),
        // The body speaks of a language that is written from right to left.
        isRTL(code) ? i18n.t('settings.restartForDirectionBody') : undefined,
      );
    }
  };

  // In a window 800 high the content may take up 656. The list can shrink within that, so the
  // title above it and the close button below it keep their room while the languages scroll.
  return (
    <AdaptiveModal
      visible={visible}
      onClose={close}
      variant="sheet"
      accessibilityLabel={t('settings.languageSheetTitle')}
      contentStyle={{ maxHeight: height * 0.82 }}
    >
      <CRTitle size="sm" heading>
        {t('settings.languageSheetTitle')}
      </CRTitle>
      <CRText style={styles.subtitle}>{t('settings.languageSheetSubtitle')}</CRText>
      {failed ? <InlineBanner type="error" message={t('common.tryLater')} /> : null}
      <ScrollView
        style={styles.list}
        contentContainerStyle={styles.rows}
        showsVerticalScrollIndicator={false}
      >
        {supportedLanguages.map((option) => (
          <LanguageRow
            key={option.code}
            option={option}
            selected={option.code === language}
            onPress={() => void choose(option.code)}
          />
        ))}
      </ScrollView>
      <CRButton kind="ghost" title={t('common.close')} onPress={close} />
    </AdaptiveModal>
  );
}

interface LanguageRowProps {
  option: LanguageOption;
  selected: boolean;
  onPress: () => void;
}

/**
 * The selected row differs in background, border and check mark, and `aria-selected` tells screen
 * readers the same. Appending `55` to the accent adds an opacity of one third (85 of 255), which
 * works only while that token is a six-digit hex colour.
 */
function LanguageRow({ option, selected, onPress }: LanguageRowProps) {
  const { accent, accentWash, card, line, ink, inkSoft } = useRedesignTokens();
  return (
    <Pressable
      role="button"
      aria-selected={selected}
      onPress={onPress}
      style={({ pressed }) => [
        styles.row,
        {
          backgroundColor: selected ? accentWash : card,
          borderColor: selected ? `${accent}55` : line,
          opacity: pressed ? 0.75 : 1,
        },
      ]}
    >
      <View style={styles.copy}>
        <Text maxFontSizeMultiplier={FONT_SCALE.row} style={[styles.name, { color: ink }]}>
          {formatLanguageLabel(option)}
        </Text>
        <Text maxFontSizeMultiplier={FONT_SCALE.row} style={[styles.english, { color: inkSoft }]}>
          {option.label}
        </Text>
      </View>
      {selected ? <SvgIcon name="check" size={20} color={accent} /> : null}
    </Pressable>
  );
}

/**
 * `copy` takes the free width of a row, which pushes the check mark to its end. The list's margin
 * of -4 and the padding of 4 in `rows` cancel out, so the rows still line up with the text above.
 */
const styles = StyleSheet.create({
  subtitle: { marginTop: 2, marginBottom: 10 },
  // Wider than its rows, or it would cut off the ring around the one that has the focus.
  list: { maxHeight: 420, flexGrow: 0, flexShrink: 1, marginHorizontal: -4, marginBottom: 14 },
  rows: { gap: 8, padding: 4 },
  row: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingVertical: 9,
    paddingHorizontal: 14,
    borderRadius: radius.md,
    borderWidth: 1,
  },
  copy: { flex: 1 },
  name: { fontSize: 15, lineHeight: 20, fontWeight: '600', fontFamily: Fonts.bodyMedium },
  english: { fontSize: 13, lineHeight: 17, fontFamily: Fonts.body },
});
