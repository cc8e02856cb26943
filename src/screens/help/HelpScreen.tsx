/*
 * Lists the support questions in one card and, in a second card below it, offers a button that
 * opens the support chat. The questions come from a shared constant that holds translation keys,
 * so the screen turns them into text first and hands finished strings to the shared list.
 */
import { useNavigation } from '@react-navigation/native';
import { StyleSheet } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { Questions } from '../shared/Questions';
import { SUPPORT_FAQ } from '../shared/supportFaq';

export function HelpScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  // The id passes through untouched, while question and answer are looked up on each render, so
  // the list follows the language that t currently serves.
  const entries = SUPPORT_FAQ.map(({ id, question, answer }) => ({
    id,
    question: t(question),
    answer: t(answer),
  }));
  return (
    <CRScreen bottomInset={28} contentStyle={styles.content}>
      <CRTopBar title={t('help.title')} onBack={() => navigation.goBack()} />
      <CRTitle>{t('help.headline')}</CRTitle>
      <CRCard style={styles.questions}>
        <Questions entries={entries} />
      </CRCard>
      <CRCard>
        <CRTitle size="sm">{t('help.chatTitle')}</CRTitle>
        <CRText style={styles.chatText}>{t('help.chatSub')}</CRText>
        <CRButton title={t('help.openChat')} onPress={() => navigation.navigate('SupportChat')} />
      </CRCard>
    </CRScreen>
  );
}

/**
 * The questions' card sets its own vertical padding to 0, leaving the space above and below the
 * rows to the list.
 */
const styles = StyleSheet.create({
  content: { gap: 14 },
  questions: { paddingVertical: 0 },
  chatText: { marginTop: 4, marginBottom: 14 },
});
