/*
 * Asks for confirmation before a device is removed, and shows progress and failure in the same
 * sheet. The caller owns everything: a device opens the sheet, null hides it, and onConfirm does
 * the work outside. Links and app devices get different wording.
 */
import { StyleSheet, View } from 'react-native';
import type { Device } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { IconDisc } from '@/ui/IconDisc';
import { InlineBanner } from '@/ui/InlineBanner';
import { deviceDisplayIcon, deviceDisplayName, deviceKind } from './deviceDisplay';

interface LimitRemovalSheetProps {
  /**
   * The device is also the visibility flag, so there is no separate one to keep in step.
   */
  device: Device | null;
  busy: boolean;
  error: string | null;
  onClose: () => void;
  onConfirm: () => void;
}

/** Asks before a device loses its slot. */
export function LimitRemovalSheet({ device, busy, error, onClose, onConfirm }: LimitRemovalSheetProps) {
  const { t } = useTranslation();
  // The kind picks both the body text and the label of the keep button; the null check comes first
  // because deviceKind needs a device.
  const isLink = device !== null && deviceKind(device) === 'subscription';
  // The sheet stays rendered while hidden, so an empty object stands in for the absent device here
  // and for the icon.
  const name = deviceDisplayName(device ?? {}, t('devices.unnamedAccess'));
  const title = t('deviceLimit.removeTitle', { name });
  // While busy, the sheet can't be dismissed and the keep button is disabled, so it doesn't vanish
  // under a running removal. An error appears above the buttons, which leaves confirming again as
  // the way to retry.
  return (
    <AdaptiveModal
      variant="sheet"
      visible={device !== null}
      onClose={onClose}
      dismissible={!busy}
      accessibilityLabel={title}
      scrollable
    >
      <IconDisc name={deviceDisplayIcon(device ?? {})} danger />
      <View style={styles.content}>
        <CRTitle size="sm" heading style={styles.centred}>
          {title}
        </CRTitle>
        <CRText style={styles.centred}>
          {t(isLink ? 'deviceLimit.removeLinkBody' : 'deviceLimit.removeAppBody')}
        </CRText>
        {error ? <InlineBanner type="error" message={error} style={styles.banner} /> : null}
        <CRButton
          kind="destructive"
          title={t('deviceLimit.removeAction')}
          loading={busy}
          onPress={onConfirm}
          style={styles.first}
        />
        <CRButton
          kind="ghost"
          title={t(isLink ? 'deviceLimit.keepLink' : 'deviceLimit.keepDevice')}
          disabled={busy}
          onPress={onClose}
        />
      </View>
    </AdaptiveModal>
  );
}

const styles = StyleSheet.create({
  content: { gap: 10 },
  centred: { textAlign: 'center' },
  banner: { marginVertical: 0 },
  first: { marginTop: 8 },
});
