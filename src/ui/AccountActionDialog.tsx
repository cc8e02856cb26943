/*
 * Puts a question in a scrollable modal with a confirming button, an optional alternative and a
 * way to cancel. It keeps no state: the owner passes `visible`, `busy` and `error` and changes
 * them in answer to the callbacks. While `busy` is set, the modal refuses to close and the other
 * buttons are disabled.
 */
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { AdaptiveModal } from './AdaptiveModal';
import { CRButton } from './CRButton';
import { InlineBanner } from './InlineBanner';
import { useRedesignTokens } from './redesign';
import { Fonts } from './tokens';

interface AccountActionDialogProps {
  visible: boolean;
  title: string;
  message: string;
  /** What the confirming button says. */
  action: string;
  /** Under way: nothing can be pressed and the dialog can't be closed. */
  busy?: boolean;
  /**
   * Shown above the buttons, which stay, so the user can try again. Null or an empty text shows no
   * banner.
   */
  error?: string | null;
  /**
   * Called by the cancel button and also by the modal's own ways of closing, such as a touch
   * outside. The dialog stays until the owner sets `visible` to false.
   */
  onClose: () => void;
  onConfirm: () => void;
  /**
   * A second answer, placed between confirming and cancelling; without it there is no such button.
   */
  alternateAction?: { label: string; onPress: () => void };
}

/** A question that needs an answer. */
export function AccountActionDialog(props: AccountActionDialogProps) {
  const { visible, title, message, action, busy = false, error, onClose, onConfirm, alternateAction } = props;
  const { ink, inkSoft } = useRedesignTokens();
  const { t } = useTranslation();
  return (
    <AdaptiveModal
      visible={visible}
      onClose={onClose}
      dismissible={!busy}
      accessibilityLabel={title}
      scrollable
    >
      <View style={styles.content}>
        <Text role="heading" style={[styles.title, { color: ink }]}>
          {title}
        </Text>
        <Text style={[styles.message, { color: inkSoft }]}>{message}</Text>
        {error ? <InlineBanner type="error" message={error} style={styles.banner} /> : null}
        <CRButton title={action} onPress={onConfirm} loading={busy} />
        {alternateAction ? (
          <CRButton
            kind="soft"
            title={alternateAction.label}
            onPress={alternateAction.onPress}
            disabled={busy}
          />
        ) : null}
        <CRButton kind="ghost" title={t('common.cancel')} onPress={onClose} disabled={busy} />
      </View>
    </AdaptiveModal>
  );
}

const styles = StyleSheet.create({
  content: { gap: 12 },
  title: { fontSize: 22, lineHeight: 28, fontWeight: '700', fontFamily: Fonts.displayBold },
  message: { fontSize: 14, lineHeight: 21, fontFamily: Fonts.body },
  banner: { marginVertical: 0 },
});
