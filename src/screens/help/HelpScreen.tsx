import { useNavigation } from '@react-navigation/native';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { SUPPORT_FAQ } from '../shared/supportFaq';

export function HelpScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const [openId, setOpenId] = useState<string | null>(null);
  return (
    <CRScreen bottomInset={28} contentStyle={styles.content}>
      <CRTopBar title={t('help.title')} onBack={() => navigation.goBack()} />
      <CRTitle>{t('help.headline')}</CRTitle>
      <CRCard padding={0}>
        {SUPPORT_FAQ.map(({ id, question, answer }, index) => (
          <Question
            key={id}
            question={t(question)}
            answer={t(answer)}
            isOpen={id === openId}
            last={index === SUPPORT_FAQ.length - 1}
            onPress={() => setOpenId(id === openId ? null : id)}
          />
        ))}
      </CRCard>
      <CRCard>
        <CRTitle size="sm">{t('help.chatTitle')}</CRTitle>
        <CRText style={styles.chatText}>{t('help.chatSub')}</CRText>
        <CRButton title={t('help.openChat')} onPress={() => navigation.navigate('SupportChat')} />
      </CRCard>
    </CRScreen>
  );
}

interface QuestionProps {
  question: string;
  answer: string;
  isOpen: boolean;
  last: boolean;
  onPress: () => void;
}

function Question({ question, answer, isOpen, last, onPress }: QuestionProps) {
  const { line, inkDim } = useRedesignTokens();
  return (
    <View style={[styles.entry, { borderBottomColor: line }, last && styles.last]}>
      <Pressable
        role="button"
        aria-expanded={isOpen}
        onPress={onPress}
        style={({ pressed }) => [styles.question, pressed && styles.pressed]}
      >
        <CRText tone="primary" strong style={styles.text}>
          {question}
        </CRText>
        <SvgIcon name={isOpen ? 'chevron-up' : 'chevron-down'} size={18} color={inkDim} />
      </Pressable>
      {isOpen ? <CRText style={styles.answer}>{answer}</CRText> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  content: { gap: 14 },
  entry: { marginHorizontal: 18, borderBottomWidth: StyleSheet.hairlineWidth },
  last: { borderBottomWidth: 0 },
  question: { minHeight: 56, flexDirection: 'row', alignItems: 'center', gap: 14, paddingVertical: 12 },
  pressed: { opacity: 0.72 },
  text: { flex: 1, fontSize: 15 },
  answer: { paddingBottom: 16 },
  chatText: { marginTop: 4, marginBottom: 14 },
});
