/*
 * Filters the frequent questions by a search text and shows the hits, or a note when there are
 * none. Questions and answers are translated before the filter runs, so the search works on the
 * words the user sees.
 */
import { StyleSheet } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { searchText } from '@/tools/searchText';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';
import { triggerHaptic } from '@/ui/haptics';
import { useLayoutAnimation } from '@/ui/useLayoutAnimation';
import { Questions } from '../shared/Questions';
import { SUPPORT_FAQ } from '../shared/supportFaq';

/** The frequent questions that hold the searched text. */
export function FaqCard({ search }: { search: string }) {
  const { t } = useTranslation();
  const animateLayout = useLayoutAnimation();
  // Both sides of the comparison go through searchText, so they must keep using the same
  // conversion. If nothing remains of the search, includes accepts all entries and the full list
  // is shown.
  const wanted = searchText(search.trim());
  const entries = SUPPORT_FAQ.map((entry) => ({
    ...entry,
    question: t(entry.question),
    answer: t(entry.answer),
  })).filter(({ question, answer }) => searchText(`${question} ${answer}`).includes(wanted));
  const onToggle = () => {
    triggerHaptic('selection');
    animateLayout();
  };
  return (
    <CRCard style={entries.length > 0 && styles.card}>
      {/* Drawn without a hit, too: it knows which question is open. */}
      <Questions entries={entries} onToggle={onToggle} />
      {entries.length > 0 ? null : <CRText style={styles.none}>{t('support.noResults')}</CRText>}
    </CRCard>
  );
}

const styles = StyleSheet.create({
  card: { paddingVertical: 4 },
  none: { textAlign: 'center' },
});
