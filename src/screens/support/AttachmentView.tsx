/*
 * Draws one attachment inside a message bubble, either as a picture preview or as a row with file
 * name and size. The kind and the presence of a thumbnail decide between the two. Both forms share
 * one press handler, which hands the address of the full file to the parent; nothing is opened
 * here. Colours depend on whose bubble it is, since the user's has the accent colour behind it.
 */
import { Image, StyleSheet, View } from 'react-native';
import type { SupportAttachment } from '@/api/endpoints/support';
import { Pressable } from '@/platform/pressable';
import { CRText } from '@/ui/CRText';
import type { RedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { attachmentAddress, sizeText } from './attachmentAddress';

interface AttachmentViewProps {
  attachment: SupportAttachment;
  /**
   * Only the preview looks at this: it keeps a gap of 6 to the text above it, and none when it
   * comes without text. The file row has that gap in either case.
   */
  hasText: boolean;
  isUser: boolean;
  tk: RedesignTokens;
  onPress: (address: string | undefined) => void;
}

export function AttachmentView({ attachment, hasText, isUser, tk, onPress }: AttachmentViewProps) {
  const { kind, url, thumbnailUrl, original_name: name = '', size } = attachment;
  // Uses url even where the preview shows the thumbnail, so a press leads to the full file. The
  // address may be undefined, and the receiver of onPress has to cope with that.
  const press = () => onPress(attachmentAddress(url));
  // A video with a thumbnail lands here and gets the play sign on top; one without falls through
  // to the file row. An image without a thumbnail is drawn from its url.
  if (kind === 'image' || thumbnailUrl) {
    return (
      <Pressable
        role="button"
        aria-label={name}
        onPress={press}
        style={[
          styles.preview,
          { borderColor: isUser || tk.isDark ? 'rgba(255,255,255,0.24)' : 'rgba(0,0,0,0.12)' },
          hasText && styles.apart,
        ]}
      >
        <Image
          source={{ uri: attachmentAddress(thumbnailUrl || url) }}
          resizeMode="cover"
          style={styles.image}
        />
        {kind === 'video' ? (
          <View style={styles.play}>
            <SvgIcon name="play" size={20} color="#FFFFFF" />
          </View>
        ) : null}
      </Pressable>
    );
  }
  // Null leaves CRText its own colour for the tone.
  const ink = isUser ? { color: '#FFFFFF' } : null;
  return (
    <Pressable
      role="button"
      aria-label={name}
      onPress={press}
      style={[styles.file, styles.apart, { backgroundColor: isUser ? 'rgba(255,255,255,0.16)' : tk.sunken }]}
    >
      <View style={[styles.tile, { backgroundColor: isUser ? 'rgba(255,255,255,0.18)' : tk.accentWash }]}>
        <SvgIcon name="file-text" size={20} color={isUser ? '#FFFFFF' : tk.accent} />
      </View>
      <View style={styles.texts}>
        <CRText tone="primary" strong numberOfLines={1} style={ink}>
          {name}
        </CRText>
        {sizeText(size) ? <CRText style={[styles.size, ink]}>{sizeText(size)}</CRText> : null}
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  preview: {
    width: 224,
    maxWidth: '100%',
    height: 164,
    borderRadius: 14,
    borderWidth: StyleSheet.hairlineWidth,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
  },
  image: { ...StyleSheet.absoluteFill, width: '100%', height: '100%' },
  apart: { marginTop: 6 },
  play: {
    width: 42,
    height: 42,
    borderRadius: 21,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0,0,0,0.6)',
  },
  file: { minWidth: 210, flexDirection: 'row', alignItems: 'center', gap: 10, padding: 8, borderRadius: 14 },
  tile: { width: 38, height: 38, borderRadius: 11, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, minWidth: 0 },
  size: { fontSize: 12, lineHeight: 16 },
});
