import { useEffect, useInsertionEffect, useLayoutEffect, useRef, useState, type ReactNode } from 'react';
import { Animated, Easing, ScrollView, StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { afterInteractions, createInteractionHandle } from '@/tools/afterInteractions';
import { useTranslation } from '@/i18n/useTranslation';
import { NATIVE_DRIVER } from '@/platform/animation';
import { useWindowMetrics } from '@/platform/appearance';
import { deviceInfo } from '@/platform/deviceInfo';
import { DISMISS_ON_DRAG, KeyboardRoom } from '@/platform/keyboard';
import { ModalWindow } from '@/platform/modal';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { fade, useAnimatedValue } from './animation';
import { useRedesignTokens } from './redesign';
import { SvgIcon } from './SvgIcon';
import { radius, spacing } from './tokens';
import { useEscapeKey } from './useEscapeKey';
import { useInFront } from './useInFront';
import { usePanResponder } from './usePanResponder';
import { useReducedMotion } from './useReducedMotion';

export interface AdaptiveModalProps {
  visible: boolean;
  /** The user wants to close; the owner does it by setting `visible` to false. */
  onClose: () => void;
  children?: ReactNode;
  variant?: 'dialog' | 'sheet';
  dismissible?: boolean;
  keyboardAware?: boolean;
  contentStyle?: StyleProp<ViewStyle>;
  maxWidth?: number;
  accessibilityLabel?: string;
  scrollable?: boolean;
  /** Stays in sight below what scrolls. */
  footer?: ReactNode;
  /** Once after each close, when the window is gone and the screen behind has settled. */
  onClosed?: () => void;
}

const EDGE = 14;
const SIDE = 12;

/**
 * The application's one modal surface: a centred dialog or a bottom sheet over a dimmed backdrop. It asks its owner to
 * close it when another screen comes over its own.
 */
export function AdaptiveModal(props: AdaptiveModalProps) {
  const { onClose, variant, dismissible = true, keyboardAware = false } = props;
  const requestClose = () => {
    if (dismissible) onClose();
  };
  const isInFront = useInFront(() => {
    if (props.visible) requestClose();
  });
  // A window that can't be closed just now is hidden until its screen is in front again.
  const visible = props.visible && isInFront;
  // A sheet is pulled down or closed by a touch, and a TV has none.
  const isSheet = variant === 'sheet' && !deviceInfo.isTV;
  const progress = useAnimatedValue(visible ? 1 : 0);
  const drag = useAnimatedValue(0);
  const reduced = useReducedMotion();
  useEntrance(visible, reduced, progress, drag);
  useClosedReport(visible, props.onClosed);

  useEscapeKey(visible && dismissible ? requestClose : undefined);

  if (!visible) return null;
  return (
    <ModalWindow onRequestClose={requestClose} label={props.accessibilityLabel}>
      <Backdrop progress={progress} onPress={dismissible ? requestClose : undefined} />
      <KeyboardRoom enabled={keyboardAware} style={styles.room}>
        <Surface {...props} isSheet={isSheet} progress={progress} drag={drag} requestClose={requestClose} />
      </KeyboardRoom>
    </ModalWindow>
  );
}

/** Dims the whole screen, also behind the keyboard: that may come and go while the window is open. */
function Backdrop({ progress, onPress }: { progress: Animated.Value; onPress?: () => void }) {
  const { isDark } = useRedesignTokens();
  const opacity = progress.interpolate({ inputRange: [0, 1], outputRange: [0, isDark ? 0.62 : 0.46] });
  return (
    <>
      <Animated.View style={[styles.backdrop, { opacity }]} />
      {onPress ? (
        <View
          testID="modal-outside"
          style={StyleSheet.absoluteFill}
          onStartShouldSetResponder={() => true}
          onResponderRelease={onPress}
        />
      ) : null}
    </>
  );
}

interface SurfaceProps extends AdaptiveModalProps {
  isSheet: boolean;
  progress: Animated.Value;
  drag: Animated.Value;
  requestClose: () => void;
}

function Surface(props: SurfaceProps) {
  const { isSheet, progress, drag, requestClose, dismissible = true, children } = props;
  const { card, line, isDark } = useRedesignTokens();
  const insets = useSafeAreaInsets();
  const { height } = useWindowMetrics();
  const bottom = Math.max(insets.bottom, SIDE);
  const along = (from: number, to: number) =>
    progress.interpolate({ inputRange: [0, 1], outputRange: [from, to] });
  const entrance = along(isSheet ? 32 : 12, 0);
  const [shownHeight, setShownHeight] = useState(0);
  const [contentHeight, setContentHeight] = useState(0);

  return (
    <View
      style={[
        styles.positioner,
        { paddingTop: insets.top + EDGE, paddingBottom: bottom },
        isSheet ? styles.atBottom : styles.centred,
      ]}
    >
      <Animated.View
        aria-modal
        accessibilityLabel={props.accessibilityLabel}
        onAccessibilityEscape={requestClose}
        testID="modal-surface"
        style={[
          styles.surface,
          isSheet ? styles.sheet : styles.dialog,
          props.scrollable && styles.shrinking,
          {
            backgroundColor: card,
            borderColor: line,
            shadowOpacity: isDark ? 0.34 : 0.18,
            maxWidth: props.maxWidth ?? (deviceInfo.isTV ? 720 : isSheet ? 620 : 430),
            maxHeight: Math.max(0, height - insets.top - bottom - 2 * EDGE),
            opacity: progress,
            transform: [
              { translateY: isSheet ? Animated.add(entrance, drag) : entrance },
              { scale: along(isSheet ? 0.99 : 0.965, 1) },
            ],
          },
          props.contentStyle,
        ]}
      >
        {isSheet ? <SheetHeader dismissible={dismissible} drag={drag} requestClose={requestClose} /> : null}
        {props.scrollable ? (
          <ScrollView
            style={styles.scroll}
            contentContainerStyle={styles.scrolled}
            keyboardShouldPersistTaps="handled"
            keyboardDismissMode={DISMISS_ON_DRAG}
            nestedScrollEnabled
            bounces={false}
            showsVerticalScrollIndicator={false}
            onLayout={({ nativeEvent }) => setShownHeight(nativeEvent.layout.height)}
            onContentSizeChange={(_, height) => setContentHeight(height)}
          >
            {children}
          </ScrollView>
        ) : (
          children
        )}
        {props.footer ? (
          <View
            style={[
              styles.footer,
              { backgroundColor: card, borderTopColor: contentHeight > shownHeight + 1 ? line : card },
            ]}
          >
            {props.footer}
          </View>
        ) : null}
      </Animated.View>
    </View>
  );
}

interface SheetHeaderProps {
  dismissible: boolean;
  drag: Animated.Value;
  requestClose: () => void;
}

/** The grabber and the close button; a pull downwards here closes the sheet. */
function SheetHeader({ dismissible, drag, requestClose }: SheetHeaderProps) {
  const { sunken, ink, lineStrong } = useRedesignTokens();
  const { t } = useTranslation();
  const reduced = useReducedMotion();
  const pan = usePanResponder({
    claimTouch: () => dismissible,
    claimMove: ({ dx, dy }) => dismissible && dy > 8 && dy > Math.abs(dx),
    onMove: ({ dy }) => {
      if (!reduced) drag.setValue(Math.max(0, dy));
    },
    onRelease: ({ dy, vy }) => {
      if (dismissible && (dy > 55 || (dy > 22 && vy > 0.7))) requestClose();
      // The owner may ask before it closes.
      springBack(drag);
    },
    onTerminate: () => drag.setValue(0),
  });

  return (
    <View {...pan.panHandlers} style={styles.header} testID="modal-header">
      <View style={[styles.grabber, { backgroundColor: lineStrong }]} />
      {dismissible ? (
        <Pressable
          role="button"
          aria-label={t('common.close')}
          onPress={requestClose}
          style={({ pressed }) => [styles.closeArea, pressed && styles.pressed]}
        >
          <View style={[styles.close, { backgroundColor: sunken }]}>
            <SvgIcon name="x" size={18} color={ink} />
          </View>
        </Pressable>
      ) : null}
    </View>
  );
}

function springBack(drag: Animated.Value): void {
  Animated.spring(drag, {
    toValue: 0,
    speed: 28,
    bounciness: 2,
    useNativeDriver: NATIVE_DRIVER,
    isInteraction: false,
  }).start();
}

/** Plays before the first frame is shown, so that the surface never flashes at its end state. */
function useEntrance(visible: boolean, reduced: boolean, progress: Animated.Value, drag: Animated.Value) {
  useLayoutEffect(() => {
    if (!visible) return;
    drag.setValue(0);
    if (reduced) {
      progress.setValue(1);
      return;
    }
    progress.setValue(0);
    const animation = fade(progress, 1, 280, Easing.out(Easing.cubic));
    animation.start(createInteractionHandle());
    return () => animation.stop();
  }, [visible, reduced, progress, drag]);

  useLayoutEffect(() => {
    if (!visible) progress.setValue(0);
  }, [visible, progress]);
}

/** Reports even after the component is gone: an owner may drop the modal together with what it showed. */
function useClosedReport(visible: boolean, onClosed: (() => void) | undefined) {
  const latest = useRef(onClosed);
  const wasOpen = useRef(visible);
  const changes = useRef(0);
  useInsertionEffect(() => {
    latest.current = onClosed;
  });
  useEffect(() => {
    const change = ++changes.current;
    const closes = wasOpen.current && !visible;
    wasOpen.current = visible;
    if (!closes) return;
    requestAnimationFrame(() => {
      afterInteractions(() => {
        if (changes.current === change) latest.current?.();
      });
    });
  }, [visible]);
}

const styles = StyleSheet.create({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: '#000000', pointerEvents: 'none' },
  room: { ...StyleSheet.absoluteFill, pointerEvents: 'box-none' },
  positioner: { flex: 1, paddingHorizontal: SIDE, alignItems: 'center', pointerEvents: 'box-none' },
  centred: { justifyContent: 'center' },
  atBottom: { justifyContent: 'flex-end' },
  surface: {
    width: '100%',
    overflow: 'hidden',
    borderWidth: StyleSheet.hairlineWidth,
    shadowColor: '#000000',
    shadowOffset: { width: 0, height: 14 },
    shadowRadius: 30,
    elevation: 22,
  },
  // Above the keyboard there may be less room than the window has.
  shrinking: { flexShrink: 1 },
  dialog: { borderRadius: radius.xl, padding: spacing.xl },
  sheet: { borderRadius: radius.xxl, paddingHorizontal: 20, paddingTop: 12, paddingBottom: 20 },
  // Reaches beyond its content, or it would cut off the ring around the control that has the focus.
  scroll: { flexGrow: 0, flexShrink: 1, marginHorizontal: -8, marginBottom: -8 },
  scrolled: { paddingHorizontal: 8, paddingBottom: 8 },
  // The line above the footer tells that there is more to read.
  footer: { marginHorizontal: -20, paddingHorizontal: 20, borderTopWidth: StyleSheet.hairlineWidth },
  header: { height: 42, alignItems: 'center' },
  grabber: { width: 36, height: 4, borderRadius: 2, marginTop: 2 },
  // The circle alone is too small a target.
  closeArea: { position: 'absolute', top: -4, end: -4, padding: 4, borderRadius: 24 },
  pressed: { opacity: 0.75 },
  close: {
    width: 40,
    height: 40,
    borderRadius: 20,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
