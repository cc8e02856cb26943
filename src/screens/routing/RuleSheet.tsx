/*
 * Asks for one new rule, a domain or an address range and the way its traffic takes, and passes it
 * on once the entry can be parsed. The text is held twice, in state for the field and in
 * unfinishedRule for the next mount, and both copies are changed together. The parent decides on
 * visibility, so closing only calls onClose and the sheet's state survives while it stays mounted.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import type { RuleMatch } from '@/routing/overlayTypes';
import type { CustomRule } from '@/routing/preferences';
import { parseRuleEntry } from '@/routing/ruleEntry';
import { unfinishedRule } from '@/screens/shared/keptTexts';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRTextField } from '@/ui/CRTextField';
import { CRTitle } from '@/ui/CRTitle';
import { InlineBanner } from '@/ui/InlineBanner';
import { SegmentedControl } from '@/ui/SegmentedControl';

interface RuleSheetProps {
  visible: boolean;
  onClose: () => void;
  onAdd: (match: RuleMatch, mode: CustomRule['mode']) => void;
}

/** Keeps the text until it is added, also when the screen closes, and the mode while the screen is open. */
export function RuleSheet({ visible, onClose, onAdd }: RuleSheetProps) {
  const { t } = useTranslation();
  // The getter is passed uncalled, so the kept text is read on the first render only. From then on
  // the state leads and unfinishedRule follows.
  const [text, setText] = useState(unfinishedRule.get);
  const [mode, setMode] = useState<CustomRule['mode']>('force');
  const [isRefused, setRefused] = useState(false);

  // The one way to change the text: it keeps both copies equal and takes away the error, which
  // belonged to the previous entry.
  const type = (next: string) => {
    setRefused(false);
    setText(next);
    unfinishedRule.set(next);
  };
  // Leaves the text as it is, so an entry of "exam" is there again after Cancel; only the error
  // goes.
  const close = () => {
    setRefused(false);
    onClose();
  };
  // Runs for the button and for the submit key. An entry that can not be parsed shows the error,
  // leaves the sheet open with its text and passes nothing to the parent.
  const add = () => {
    const match = parseRuleEntry(text);
    if (!match) {
      setRefused(true);
      return;
    }
    onAdd(match, mode);
    // Empties the kept copy as well. With setText alone the added entry would come back as
    // unfinished on the next visit.
    type('');
    onClose();
  };

  return (
    <AdaptiveModal
      visible={visible}
      onClose={close}
      keyboardAware
      scrollable
      accessibilityLabel={t('routing.addEntryTitle')}
    >
      <View style={styles.content}>
        <CRTitle size="sm" heading>
          {t('routing.addEntryTitle')}
        </CRTitle>
        <CRTextField
          value={text}
          onChangeText={type}
          aria-label={t('routing.addEntryTitle')}
          placeholder="example.com, 192.0.2.0/24"
          keyboardType="url"
          onSubmitEditing={add}
        />
        {isRefused ? (
          <InlineBanner type="error" message={t('routing.entryAlert')} style={styles.banner} />
        ) : null}
        <SegmentedControl
          label={t('routing.addEntryTitle')}
          value={mode}
          onChange={setMode}
          options={[
            { value: 'force', label: t('routing.viaVpn') },
            { value: 'bypass', label: t('routing.directShort') },
            { value: 'block', label: t('routing.modeBlock') },
          ]}
        />
        <CRButton title={t('common.add')} onPress={add} />
        <CRButton kind="ghost" size="md" title={t('common.cancel')} onPress={close} />
      </View>
    </AdaptiveModal>
  );
}

const styles = StyleSheet.create({
  content: { gap: 14 },
  banner: { marginVertical: 0 },
});
