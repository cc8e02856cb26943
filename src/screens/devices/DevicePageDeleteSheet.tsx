/*
 * Asks for confirmation before a device is deleted, naming the device and, where a label is known,
 * its owner. It holds no state and deletes nothing: both buttons report to the caller, which also
 * supplies any obstacle. The owner's label first goes through genitive to fit the Russian
 * sentence.
 */
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { IconDisc } from '@/ui/IconDisc';
import { InlineBanner } from '@/ui/InlineBanner';
import { useLargeText } from '@/ui/textScaling';

interface DevicePageDeleteSheetProps {
  visible: boolean;
  deviceName: string;
  ownerLabel: string;
  /** Why the device can't be deleted just now. */
  obstacle: string | null;
  onCancel: () => void;
  onConfirm: () => void;
}

export function DevicePageDeleteSheet(props: DevicePageDeleteSheetProps) {
  const { visible, deviceName, ownerLabel, obstacle, onCancel, onConfirm } = props;
  const { t } = useTranslation();
  // With large text the buttons are stacked, and the reversed column puts Delete above Cancel.
  const isLarge = useLargeText();
  // An empty label stays empty, which selects the sentence without an owner.
  const owner = genitive(ownerLabel);
  const title = t('deviceManage.unlinkTitle', { name: deviceName });
  // Delete can still be pressed under an obstacle, so onConfirm has to check for one itself.
  return (
    <AdaptiveModal variant="sheet" visible={visible} onClose={onCancel} accessibilityLabel={title} scrollable>
      <IconDisc name="trash-2" danger />
      <View style={styles.texts}>
        <CRTitle size="sm" heading style={styles.centred}>
          {title}
        </CRTitle>
        <CRText style={styles.centred}>
          {owner ? t('deviceManage.unlinkBodyWithOwner', { owner }) : t('deviceManage.unlinkBody')}
        </CRText>
      </View>
      {obstacle ? <InlineBanner type="error" message={obstacle} style={styles.obstacle} /> : null}
      <View style={[styles.buttons, isLarge && styles.column]}>
        <CRButton kind="ghost" title={t('common.cancel')} onPress={onCancel} style={styles.button} />
        <CRButton kind="destructive" title={t('common.delete')} onPress={onConfirm} style={styles.button} />
      </View>
    </AdaptiveModal>
  );
}

/** In Russian the sentence asks whose device it is; a plain swap of the last letter serves most labels. */
export function genitive(label: string): string {
  // Only a Cyrillic ending changes: "Станция" gives "Станции", while "Pixel 9" stays as it is. The
  // second step can't undo the first, since that leaves "ы" at the end. The new letter is small
  // even after a capital, so "ДачА" gives "Дачы".
  return label.trim().replace(/[аА]$/, 'ы').replace(/[яЯ]$/, 'и');
}

const styles = StyleSheet.create({
  texts: { gap: 8, marginBottom: 20 },
  centred: { textAlign: 'center' },
  obstacle: { marginTop: 0, marginBottom: 16 },
  buttons: { flexDirection: 'row', gap: 10 },
  column: { flexDirection: 'column-reverse' },
  button: { flex: 1 },
});
