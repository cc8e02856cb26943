/*
 * Draws a list of questions that unfold their answers. The only state is the id of the open entry,
 * so opening one closes the one before, and a second press on the open entry leaves none open. The
 * answer is mounted only while it is open.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { rowFrame } from '@/ui/rowFrame';
import { SvgIcon, type IconName } from '@/ui/SvgIcon';

interface QuestionsProps {
  /**
   * Ids must differ within a list: they serve as React keys, and two entries with the same id
   * would open together.
   */
  entries: { id: string; icon?: IconName; question: string; answer: string }[];
  onToggle?: () => void;
}

/** The frequent questions of a card; one answer at a time is open. */
export function Questions({ entries, onToggle }: QuestionsProps) {
  const { accentInk, inkDim, line } = useRedesignTokens();
  const [openId, setOpenId] = useState<string | null>(null);
  // Returns a bare array without a wrapper, so the parent's layout applies to each entry, and an
  // empty list draws nothing.
  return entries.map(({ id, icon, question, answer }, index) => {
    const isOpen = id === openId;
    const toggle = () => {
      // Called on closing as well as on opening, and before the state changes.
      onToggle?.();
      setOpenId(isOpen ? null : id);
    };
    return (
      <View
        key={id}
        style={[styles.entry, { borderBottomColor: line }, index === entries.length - 1 && rowFrame.last]}
      >
        <Pressable
          role="button"
          aria-expanded={isOpen}
          onPress={toggle}
          style={({ pressed }) => [styles.question, pressed && rowFrame.pressed]}
        >
          {icon ? <SvgIcon name={icon} size={20} color={accentInk} /> : null}
          <CRText tone="primary" strong style={styles.text}>
            {question}
          </CRText>
          <SvgIcon name={isOpen ? 'chevron-up' : 'chevron-down'} size={18} color={inkDim} />
        </Pressable>
        {isOpen ? <CRText style={[styles.answer, icon && styles.besideIcon]}>{answer}</CRText> : null}
      </View>
    );
  });
}

/**
 * The 32 of `besideIcon` is the icon's 20 plus the gap of 12, which lines the answer up with the
 * question.
 */
const styles = StyleSheet.create({
  entry: { borderBottomWidth: StyleSheet.hairlineWidth },
  question: { minHeight: 56, flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 12 },
  text: { flex: 1, fontSize: 15 },
  answer: { paddingBottom: 16 },
  besideIcon: { paddingStart: 32 },
});
