/*
 * Shows one picture over the screen for as long as it is mounted; there is no flag for visibility.
 * It can't hide itself: the ways out lead to onClose, and the parent then has to remove it. The
 * backdrop fades in on mount while a spinner covers the time until the picture has loaded.
 */
import { useEffect, useState } from 'react';
import { ActivityIndicator, Animated, Image, StyleSheet } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { ModalWindow } from '@/platform/modal';
import { Pressable } from '@/platform/pressable';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { fade, useAnimatedValue } from '@/ui/animation';
import { SvgIcon } from '@/ui/SvgIcon';
import { useEscapeKey } from '@/ui/useEscapeKey';
import { useInFront } from '@/ui/useInFront';
import { useReducedMotion } from '@/ui/useReducedMotion';

interface ImageViewerProps {
  address: string;
  onClose: () => void;
  /**
   * Called when the picture can't be loaded. The spinner isn't taken away in that case, so the
   * owner decides what happens to the viewer.
   */
  onFailed: () => void;
}

/** A picture of the chat over the whole screen. */
export function ImageViewer({ address, onClose, onFailed }: ImageViewerProps) {
  const { t } = useTranslation();
  // The close button is positioned absolutely, so the inset is added by hand to keep it below a
  // notch or status bar: an inset of 47 puts it at 59.
  const { top } = useSafeAreaInsets();
  const reduced = useReducedMotion();
  // With reduced motion the picture is there from the first frame, and the fade below runs with a
  // duration of 0.
  const shown = useAnimatedValue(reduced ? 1 : 0);
  const [isLoading, setLoading] = useState(true);
  useEscapeKey(onClose);
  useInFront(onClose);
  useEffect(() => {
    const animation = fade(shown, 1, reduced ? 0 : 180);
    animation.start();
    // Ends the fade if the viewer is closed within its 180 milliseconds.
    return () => animation.stop();
  }, [reduced, shown]);

  return (
    <ModalWindow onRequestClose={onClose} label={t('supportChat.attachmentImage')}>
      <Animated.View style={[styles.backdrop, { opacity: shown }]}>
        <Image
          source={{ uri: address }}
          resizeMode="contain"
          accessible
          role="img"
          aria-label={t('supportChat.attachmentImage')}
          onLoad={() => setLoading(false)}
          onError={onFailed}
          style={styles.image}
        />
        {isLoading ? <ActivityIndicator size="large" color="#FFFFFF" style={styles.spinner} /> : null}
        <Pressable
          role="button"
          aria-label={t('common.close')}
          onPress={onClose}
          style={[styles.close, { top: top + 12 }]}
        >
          <SvgIcon name="x" size={22} color="#FFFFFF" />
        </Pressable>
      </Animated.View>
    </ModalWindow>
  );
}

const styles = StyleSheet.create({
  backdrop: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: 'rgba(0,0,0,0.94)' },
  image: { width: '100%', height: '86%' },
  spinner: { position: 'absolute' },
  close: {
    position: 'absolute',
    end: 16,
    width: 44,
    height: 44,
    borderRadius: 22,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(255,255,255,0.16)',
  },
});
