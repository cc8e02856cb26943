import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';
import { triggerHaptic } from '@/ui/haptics';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { useLayoutAnimation } from '@/ui/useLayoutAnimation';
import { SUPPORT_FAQ } from '../shared/supportFaq';

/** The frequent questions that hold the searched text; one answer at a time is open. */
export function FaqCard({ search }: { search: string }) {
  const { t } = useTranslation();
  const { accentInk, inkDim, line } = useRedesignTokens();
  const animateLayout = useLayoutAnimation();
  const [openId, setOpenId] = useState<string | null>(null);
  const wanted = search.trim().toLowerCase();
  const entries = SUPPORT_FAQ.map((entry) => ({
    ...entry,
    question: t(entry.question),
    answer: t(entry.answer),
  })).filter(({ question, answer }) => `${question} ${answer}`.toLowerCase().includes(wanted));

  const toggle = (id: string) => {
    triggerHaptic('selection');
    animateLayout();
    setOpenId(openId === id ? null : id);
  };
  if (entries.length === 0) {
    return (
      <CRCard>
        <CRText style={styles.none}>{t('support.noResults')}</CRText>
      </CRCard>
    );
  }
  return (
    <CRCard style={styles.card}>
      {entries.map(({ id, icon, question, answer }, index) => {
        const isOpen = id === openId;
        return (
          <View
            key={id}
            style={[styles.entry, { borderBottomColor: line }, index === entries.length - 1 && styles.last]}
          >
            <Pressable
              role="button"
              aria-expanded={isOpen}
              onPress={() => toggle(id)}
              style={({ pressed }) => [styles.question, pressed && styles.pressed]}
            >
              <SvgIcon name={icon} size={20} color={accentInk} />
              <CRText tone="primary" strong style={styles.text}>
                {question}
              </CRText>
              <SvgIcon name={isOpen ? 'chevron-up' : 'chevron-down'} size={18} color={inkDim} />
            </Pressable>
            {isOpen ? <CRText style={styles.answer}>{answer}</CRText> : null}
          </View>
        );
      })}
    </CRCard>
  );
}

const styles = StyleSheet.create({
  card: { paddingVertical: 4 },
  entry: { borderBottomWidth: StyleSheet.hairlineWidth },
  last: { borderBottomWidth: 0 },
  question: { minHeight: 56, flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 10 },
  pressed: { opacity: 0.75 },
  text: { flex: 1, fontSize: 15 },
  answer: { paddingBottom: 14, paddingStart: 32 },
  none: { textAlign: 'center' },
});
