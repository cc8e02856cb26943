/*
 * Offers the places a file can be picked from in a sheet that holds no state of its own. Whether
 * it is open, what a choice does and what follows the closing all belong to the attachment object
 * handed in. A press passes the source to choose, and the modal reports through onClose and later
 * onClosed. The result of onSheetClosed is dropped with void, so a failure in it has to be handled
 * there.
 */
import { StyleSheet, View } from 'react-native';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import type { PickSource } from '@/platform/pickers/types';
import { Pressable } from '@/platform/pressable';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import type { IconName } from '@/ui/icons';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import type { Attachment } from './useAttachment';

/**
 * Holds text keys instead of finished texts, because translation needs the hook and happens at
 * drawing time. The source also serves as the React key of its row, so a source may stand here
 * only once.
 */
const SOURCES: readonly { source: PickSource; icon: IconName; title: TextKey; hint: TextKey }[] = [
  { source: 'camera', icon: 'camera', title: 'common.camera', hint: 'supportChat.cameraHint' },
  { source: 'gallery', icon: 'image', title: 'common.gallery', hint: 'supportChat.galleryHint' },
  { source: 'files', icon: 'file-text', title: 'supportChat.files', hint: 'supportChat.filesHint' },
];

/**
 * While isSending is true the rows stay visible but can't be pressed, so the attachment can't be
 * swapped from here under a running send.
 */
export function AttachSheet({ attachment, isSending }: { attachment: Attachment; isSending: boolean }) {
  const { t } = useTranslation();
  const { accent, accentWash, inkDim } = useRedesignTokens();
  return (
    <AdaptiveModal
      visible={attachment.isSheetOpen}
      variant="sheet"
      onClose={attachment.closeSheet}
      onClosed={() => void attachment.onSheetClosed()}
      accessibilityLabel={t('supportChat.attachFileTitle')}
      scrollable
    >
      <CRTitle size="sm" heading>
        {t('supportChat.attachFileTitle')}
      </CRTitle>
      <CRText style={styles.hint}>{t('supportChat.attachHint')}</CRText>
      {SOURCES.map(({ source, icon, title, hint }) => (
        <Pressable
          key={source}
          role="button"
          disabled={isSending}
          onPress={() => attachment.choose(source)}
          style={({ pressed }) => [styles.row, pressed && styles.pressed]}
        >
          <View style={[styles.icon, { backgroundColor: accentWash }]}>
            <SvgIcon name={icon} size={20} color={accent} />
          </View>
          <View style={styles.texts}>
            <CRText tone="primary" strong style={styles.name}>
              {t(title)}
            </CRText>
            <CRText>{t(hint)}</CRText>
          </View>
          <SvgIcon name="chevron-right" size={18} color={inkDim} />
        </Pressable>
      ))}
    </AdaptiveModal>
  );
}

const styles = StyleSheet.create({
  hint: { marginTop: 4, marginBottom: 8 },
  row: { minHeight: 64, flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 8 },
  pressed: { opacity: 0.75 },
  icon: { width: 40, height: 40, borderRadius: 13, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, minWidth: 0 },
  name: { fontSize: 15 },
});
