/*
 * Lets the user choose the default route of traffic, switch the subscription's list on or off, and
 * keep a list of own rules. The state lives in an editor store made once per mount: the screen
 * opens it in an effect, draws from its snapshot and sends each change back to it. Changes take
 * effect through apply, which is reached from the button at the foot, from the reconnect dialog
 * and from the question asked on leaving. While the tunnel is connected the button opens the
 * dialog first, because applying then restarts the connection.
 */
import { useNavigation } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { FlatList, StyleSheet } from 'react-native';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { storage } from '@/core/storage';
import { useTranslation } from '@/i18n/useTranslation';
import { showAlert } from '@/platform/alerts';
import { Pressable } from '@/platform/pressable';
import { syncRoutingRulesToNative } from '@/routing/overlay';
import {
  keepRoutingDraft,
  loadRoutingDraft,
  loadRoutingPrefs,
  saveRoutingPrefs,
  type CustomRule,
} from '@/routing/preferences';
import { useStore } from '@/tools/store';
import { AccountActionDialog } from '@/ui/AccountActionDialog';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRGroup } from '@/ui/CRGroup';
import { CRListScreen } from '@/ui/CRListScreen';
import { CRRow } from '@/ui/CRRow';
import { CRSwitch } from '@/ui/CRSwitch';
import { CRText } from '@/ui/CRText';
import { CRTopBar } from '@/ui/CRTopBar';
import { InlineBanner } from '@/ui/InlineBanner';
import { useVpnSession } from '@/vpn/useVpn';
import { ownTriesOver, vpnMachine } from '@/vpn/vpnMachine';
import { ModeRow } from './ModeRow';
import { createRoutingEditor, hasChanges } from './routingEditor';
import { RuleRow } from './RuleRow';
import { RuleSheet } from './RuleSheet';
import { useUnsavedChanges } from '@/screens/shared/useUnsavedChanges';

/**
 * Connects the editor to the real storage, tunnel and native functions. It is passed to useState
 * uncalled, so React runs it for the first render and keeps the result; calling it in the
 * component would make a new editor, without the user's changes, on each render.
 */
const newEditor = () =>
  createRoutingEditor({
    load: loadRoutingPrefs,
    save: saveRoutingPrefs,
    loadDraft: loadRoutingDraft,
    keepDraft: keepRoutingDraft,
    handOver: syncRoutingRulesToNative,
    storage,
    catalogue: subscriptionCache,
    vpn: vpnMachine,
    ownTriesOver,
  });

/** Which traffic goes through the tunnel. Nothing changes before it is applied. */
export function RoutingScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { isConnected } = useVpnSession();
  const [editor] = useState(newEditor);
  const editing = useStore(editor);
  const [isAdding, setAdding] = useState(false);
  const [isAsking, setAsking] = useState(false);
  // The arrow has no braces on purpose: open returns the function that closes the editor, and
  // React must receive it to run it on unmount.
  useEffect(() => editor.open(), [editor]);

  const { prefs, listCounts, isApplying, notice } = editing;
  // Runs on each render, also before the stored choices have arrived, so the editor must have
  // prefs from its first state on.
  const { defaultMode, useSubscriptionRouting, customRules } = prefs;
  // Returns a handler instead of acting at once: setMode('direct') in the markup only prepares the
  // edit that a press will make.
  const setMode = (mode: typeof defaultMode) => () => editor.edit({ defaultMode: mode });
  // Resolves to true only for a success. An error and a missing outcome both give false, and the
  // question on leaving relies on that to keep the user here when nothing was saved.
  const apply = async (reconnect: boolean) => {
    // The dialog closes before the work starts, so progress shows on the button at the foot and
    // the result in the banner.
    setAsking(false);
    const outcome = await editor.apply({ reconnect });
    // The banner is out of sight when another screen lies on top, for instance when a link asked
    // about the changes from there. The error then comes as an alert.
    if (outcome?.type === 'error' && !navigation.isFocused()) showAlert(t(outcome.text));
    return outcome?.type === 'success';
  };
  // Serves as the title of the foot button and as the action in the question on leaving, so both
  // say beforehand whether the tunnel will reconnect.
  const applyText = t(isConnected ? 'routing.applyReconnect' : 'routing.apply');
  // The guard is down while rules are being applied, so leaving in that time asks nothing.
  useUnsavedChanges(hasChanges(editing) && !isApplying, {
    title: t('routing.reconnectTitle'),
    action: applyText,
    // Skips the reconnect dialog, since the question on leaving already names the reconnect in its
    // action.
    save: () => apply(isConnected),
  });
  // A list that is switched off is described as such, whatever the counts are. Otherwise known
  // counts fill the summary, for example direct 2, proxy 0, block 0. Counts that are all zero
  // still make an object and so still give the summary; only missing counts lead to the built-in
  // text.
  const listSummary = !useSubscriptionRouting
    ? t('routing.globalListOffScope')
    : listCounts
      ? t('routing.globalListSummary', listCounts)
      : t('routing.globalListBuiltin');

  return (
    <CRListScreen
      head={
        <>
          <CRTopBar title={t('routing.title')} onBack={() => navigation.goBack()} />
          {notice ? (
            <InlineBanner
              type={notice.type}
              icon={notice.type === 'success' ? 'check' : undefined}
              message={t(notice.text)}
              style={styles.notice}
            />
          ) : null}
        </>
      }
      foot={
        <CRButton
          title={applyText}
          loading={isApplying}
          disabled={!hasChanges(editing)}
          onPress={() => (isConnected ? setAsking(true) : void apply(false))}
        />
      }
      overlay={
        <>
          <AccountActionDialog
            visible={isAsking}
            title={t('routing.reconnectTitle')}
            message={t('routing.reconnectBody')}
            action={t('routing.applyReconnect')}
            busy={isApplying}
            onClose={() => setAsking(false)}
            onConfirm={() => void apply(true)}
          />
          <RuleSheet visible={isAdding} onClose={() => setAdding(false)} onAdd={editor.addRule} />
        </>
      }
    >
      {(listProps) =>
        // A change made before the stored choices are read would be overwritten by them.
        editing.stored ? (
          <FlatList
            {...listProps}
            data={customRules}
            keyExtractor={keyOf}
            renderItem={({ item, index }) => (
              <RuleRow
                rule={item}
                first={index === 0}
                last={index === customRules.length - 1}
                onRemove={editor.removeRule}
              />
            )}
            ListHeaderComponentStyle={styles.choices}
            ListHeaderComponent={
              <>
                <CRGroup title={t('routing.defaultMode')}>
                  <ModeRow
                    label={t('routing.viaVpn')}
                    sub={t('routing.viaVpnScope')}
                    active={defaultMode === 'vpn-on'}
                    onPress={setMode('vpn-on')}
                  />
                  <ModeRow
                    last
                    label={t('routing.direct')}
                    sub={t('routing.directSub')}
                    active={defaultMode === 'direct'}
                    onPress={setMode('direct')}
                  />
                </CRGroup>
                <CRGroup title={t('routing.globalListLabel')}>
                  <CRRow
                    last
                    label={t('routing.globalListUse')}
                    sub={listSummary}
                    right={
                      <CRSwitch
                        value={useSubscriptionRouting}
                        accessibilityLabel={t('routing.globalListUse')}
                        onValueChange={(on) => editor.edit({ useSubscriptionRouting: on })}
                      />
                    }
                  />
                </CRGroup>
                <CREyebrow>{t('routing.customRules')}</CREyebrow>
              </>
            }
            ListEmptyComponent={
              <CRCard>
                <CRText>{t('routing.noCustomEntries')}</CRText>
              </CRCard>
            }
            ListFooterComponent={
              <Pressable
                role="button"
                onPress={() => setAdding(true)}
                style={({ pressed }) => [styles.add, pressed && styles.pressed]}
              >
                <CRText tone="accent" strong>
                  {t('routing.addEntry')}
                </CRText>
              </Pressable>
            }
          />
        ) : null
      }
    </CRListScreen>
  );
}

/**
 * Keys hang on the rule objects themselves, so two rules with equal content get different ones.
 * With rules keyed "1" and "2", removing the first leaves the second at "2" and its row stays
 * mounted. A rule replaced by a copy would get a new key and a new row. Being weak, the map does
 * not keep removed rules in memory.
 */
const keys = new WeakMap<CustomRule, string>();
/**
 * Counts on for as long as the module is loaded, also across visits to the screen, so a number is
 * not given out twice.
 */
let lastKey = 0;

/** Stored rules may share an id; with their place as the key, all below a deleted one would be drawn anew. */
function keyOf(rule: CustomRule): string {
  // The increment comes before the read, so the first rule gets "1". Later renders find the stored
  // key and leave the counter alone.
  if (!keys.has(rule)) keys.set(rule, String(++lastKey));
  return keys.get(rule)!;
}

const styles = StyleSheet.create({
  notice: { marginVertical: 0 },
  choices: { paddingTop: 8, paddingBottom: 8, gap: 18 },
  add: { minHeight: 48, minWidth: 48, alignSelf: 'flex-start', justifyContent: 'center' },
  pressed: { opacity: 0.72 },
});
