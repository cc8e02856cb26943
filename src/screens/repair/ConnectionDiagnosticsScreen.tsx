/*
 * Puts the diagnostics screen together around one repair controller, whose store holds the
 * findings, the progress flags and the outcome. A check starts on mounting; the buttons start
 * another check, a repair or a report to the support, and the summary, rows and support card
 * redraw from the store. When a report has become a ticket, its chat takes the place of this
 * screen.
 */
import { StackActions, useNavigation, useRoute } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { useStore } from '@/tools/store';
import { CRButton } from '@/ui/CRButton';
import { CRGroup } from '@/ui/CRGroup';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTopBar } from '@/ui/CRTopBar';
import { CheckRow } from './CheckRow';
import { countIssues, createConnectionRepair } from './connectionRepair';
import { RepairSummary } from './RepairSummary';
import { RepairSupport } from './RepairSupport';

/** Says what is wrong with the connection and sets it right, or lets the support know. */
export function ConnectionDiagnosticsScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { key: source } = useRoute();
  // The function itself is passed, so React calls it once, on the first render. Calling it here
  // would build a new controller, with an empty store, on every render.
  const [repair] = useState(createConnectionRepair);
  const state = useStore(repair.store);
  const { result, isChecking, isRepairing, isSending } = state;
  // The void keeps the promise from being returned, since React would take a returned value for
  // the effect's cleanup.
  useEffect(() => void repair.check(), [repair]);

  const sendToSupport = async () => {
    const ticket = await repair.sendToSupport(t('connectionRepair.supportSubject'));
    // Null stands for a report that was not sent or a session that changed meanwhile. The user
    // stays here, and the store's hasSendFailed brings up the message in RepairSupport.
    if (!ticket) return;
    const chat = { ticketId: String(ticket.id), source: 'connection_diagnostics' };
    // Replaces this screen by its key: the user may have gone to another one meanwhile.
    navigation.dispatch(({ key: target }) => ({
      ...StackActions.replace('SupportChat', chat),
      source,
      target,
    }));
  };

  // Each button spins for its own work and is disabled during the work of the others, as all of it
  // shares one store. The repair also needs an issue to work on: countIssues gives 0 for a null
  // result, so the button stays disabled until the first findings are in.
  return (
    <CRScreen bottomInset={28}>
      <CRTopBar title={t('connectionRepair.title')} onBack={() => navigation.goBack()} />
      <RepairSummary state={state} />
      <CRGroup title={t('connectionRepair.checkTitle')}>
        {result ? (
          result.checks.map((check, index) => (
            <CheckRow key={check.id} check={check} last={index === result.checks.length - 1} />
          ))
        ) : (
          <CRText style={styles.waiting}>{t('connectionRepair.checking')}</CRText>
        )}
      </CRGroup>
      <View style={styles.buttons}>
        <CRButton
          icon="refresh-cw"
          title={t('connectionRepair.fixButton')}
          loading={isRepairing}
          disabled={isChecking || isSending || countIssues(result) === 0}
          onPress={() => void repair.repairConnection()}
        />
        <CRButton
          kind="ghost"
          title={t('connectionRepair.checkAgain')}
          loading={isChecking}
          disabled={isRepairing || isSending}
          onPress={() => void repair.check()}
        />
      </View>
      <RepairSupport state={state} onSend={() => void sendToSupport()} />
    </CRScreen>
  );
}

const styles = StyleSheet.create({
  waiting: { paddingVertical: 16 },
  buttons: { gap: 10 },
});
