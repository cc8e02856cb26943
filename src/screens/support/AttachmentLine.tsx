/*
 * Shows the picked file in one of two forms, depending on the attachment object that the caller
 * passes in. Before the upload it is a single line with a button that removes the file. During the
 * upload it has a picture or file icon, a progress text and a spinner, and no way to remove the
 * file.
 */
import { ActivityIndicator, Image, StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import type { Attachment } from './useAttachment';

/** Names the file that goes with the next message, or that is on its way. */
export function AttachmentLine({ attachment }: { attachment: Attachment }) {
  const { t } = useTranslation();
  const { accent, accentWash, inkSoft } = useRedesignTokens();
  const { picked, isUploading, remove } = attachment;
  // Takes no room at all without a picked file, so the parent can render it unconditionally.
  if (!picked) return null;
  // An empty name falls back to the general title as well as a missing one, which ?? would not do.
  const name = picked.fileName || t('supportChat.attachFileTitle');
  if (!isUploading) {
    return (
      <View style={[styles.line, { backgroundColor: accentWash }]}>
        <SvgIcon name="paperclip" size={18} color={accent} />
        <CRText tone="primary" numberOfLines={1} style={styles.name}>
          {name}
        </CRText>
        <Pressable role="button" aria-label={t('supportChat.removeAttachment')} hitSlop={10} onPress={remove}>
          <SvgIcon name="x" size={18} color={inkSoft} />
        </Pressable>
      </View>
    );
  }
  // The type may be absent, and then the file icon is drawn. A type of image/png gives the
  // thumbnail from the local uri, application/pdf gives the icon.
  return (
    <View style={[styles.line, { backgroundColor: accentWash }]}>
      {picked.type?.startsWith('image/') ? (
        <Image source={{ uri: picked.uri }} style={styles.thumbnail} />
      ) : (
        <SvgIcon name="file-text" size={22} color={accent} />
      )}
      <View style={styles.name}>
        <CRText tone="primary" strong numberOfLines={1}>
          {name}
        </CRText>
        <CRText numberOfLines={1}>{t('supportChat.uploading')}</CRText>
      </View>
      <ActivityIndicator size="small" color={accent} />
    </View>
  );
}

const styles = StyleSheet.create({
  line: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 14,
    paddingVertical: 8,
    borderRadius: 14,
  },
  name: { flex: 1, minWidth: 0 },
  thumbnail: { width: 40, height: 40, borderRadius: 10 },
});
