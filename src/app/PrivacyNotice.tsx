/*
 * Asks for consent in a window that fades in and out over whatever lies behind it. The outer
 * component handles presence and fading, the area inside places a panel with scrolling text above
 * two fixed buttons, and a hook computes that placement from the window's size, the insets and the
 * font scale. Either button reports its answer through one callback; the caller stores it and
 * passes back whether that is under way or has failed. The notice never hides itself, but waits
 * for the caller to change its visibility.
 */
import { useState } from 'react';
import { Animated, ScrollView, StyleSheet, View } from 'react-native';
import { APP_CONFIG } from '@/core/config';
import { openExternal } from '@/core/openExternal';
import { useTranslation } from '@/i18n/useTranslation';
import { useWindowMetrics } from '@/platform/appearance';
import { deviceInfo } from '@/platform/deviceInfo';
import { ModalWindow } from '@/platform/modal';
import { Pressable } from '@/platform/pressable';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { Text } from '@/platform/text';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { FONT_SCALE, Fonts, radius } from '@/ui/tokens';
import { useFadingPresence } from './useFadingPresence';

interface PrivacyNoticeProps {
  visible: boolean;
  busy: boolean;
  storeFailed: boolean;
  /**
   * Both answers accept the notice; the flag only tells whether diagnostics were allowed.
   */
  onAccept: (analytics: boolean) => void;
}

/**
 * The least distance between the panel and the window's edges. At the top it is added to the
 * inset, on the other sides the larger of the two counts.
 */
const EDGE = 12;
/** Between the window's edge and what the notice holds, text and buttons alike. */
const MARGIN = 22;

/** Only one of its two answers closes the notice: the back key does nothing. */
export function PrivacyNotice({ visible, ...answers }: PrivacyNoticeProps) {
  const { t } = useTranslation();
  // The notice can still be present after it has stopped being visible. During that time it takes
  // no touches, so a late tap can't answer a second time.
  const { isPresent, opacity } = useFadingPresence(visible);
  // Stands below the hooks, which have to run in the same order at every render.
  if (!isPresent) return null;
  return (
    <ModalWindow
      onRequestClose={() => undefined}
      label={t('privacyRelease.androidTitle')}
      isLeaving={!visible}
    >
      <Animated.View style={[styles.fill, { opacity, pointerEvents: visible ? 'auto' : 'none' }]}>
        <NoticeArea {...answers} />
      </Animated.View>
    </ModalWindow>
  );
}

/**
 * The buttons are outside the scrolling text, so both answers stay in sight however long the text
 * gets. They are disabled while an answer is being stored.
 */
function NoticeArea({ busy, storeFailed, onAccept }: Omit<PrivacyNoticeProps, 'visible'>) {
  const { paper, card, line, isDark } = useRedesignTokens();
  const { t } = useTranslation();
  const placement = usePlacement();
  // On a TV the backdrop is opaque and hides what lies behind; elsewhere it only darkens the
  // picture, more so in the dark theme.
  const backdrop = deviceInfo.isTV ? paper : `rgba(0,0,0,${isDark ? 0.48 : 0.32})`;
  return (
    <View style={[styles.fill, placement.area, { backgroundColor: backdrop }]}>
      <View style={[styles.panel, placement.panel, { backgroundColor: card, borderColor: line }]}>
        <ScrollView style={styles.scroll} contentContainerStyle={styles.text} bounces={false}>
          <NoticeText storeFailed={storeFailed} />
        </ScrollView>
        <View
          style={[
            styles.buttons,
            placement.isLow && styles.lowButtons,
            deviceInfo.isTV && styles.tvButtons,
            { borderTopColor: line },
          ]}
        >
          <CRButton
            preferredFocus
            size={placement.isLow ? 'md' : 'lg'}
            title={t('privacyRelease.withoutDiagnostics')}
            disabled={busy}
            onPress={() => onAccept(false)}
          />
          <CRButton
            size={placement.isLow ? 'md' : 'lg'}
            kind="soft"
            title={t('privacyRelease.withDiagnostics')}
            disabled={busy}
            onPress={() => onAccept(true)}
          />
        </View>
      </View>
    </View>
  );
}

/**
 * One alert serves two failures: an answer that couldn't be stored, which the caller reports, and
 * a policy page that couldn't be opened, which is known only here.
 */
function NoticeText({ storeFailed }: { storeFailed: boolean }) {
  const { ink } = useRedesignTokens();
  const { t } = useTranslation();
  const [linkFailed, setLinkFailed] = useState(false);
  const openPolicy = () => {
    // Clears only the link's own failure. An alert about a failed answer stays until the caller
    // takes it back.
    setLinkFailed(false);
    openExternal(APP_CONFIG.privacyUrl).catch(() => setLinkFailed(true));
  };
  return (
    <>
      <Text role="heading" maxFontSizeMultiplier={FONT_SCALE.display} style={[styles.title, { color: ink }]}>
        {t('privacyRelease.androidTitle')}
      </Text>
      <CRText>{t('privacyRelease.androidAccount')}</CRText>
      <CRText>{t('privacyRelease.androidPush')}</CRText>
      <CRText>{t('privacyRelease.optionalAndroid')}</CRText>
      <Pressable role="link" onPress={openPolicy} style={styles.link}>
        <CRText strong tone="accent">
          {t('about.privacyPolicy')}
        </CRText>
      </Pressable>
      {storeFailed || linkFailed ? (
        <LiveRegion role="alert">
          <CRText tone="danger">{t('privacyRelease.tryAgain')}</CRText>
        </LiveRegion>
      ) : null}
    </>
  );
}

/** At the bottom in portrait and at the end in landscape, so that the home tab's picture stays in sight. */
function usePlacement() {
  const insets = useSafeAreaInsets();
  const { width, height, fontScale } = useWindowMetrics();
  // TV screens are wide too, but are left out here because their panel is centred instead of moved
  // to one side.
  const isLandscape = width > height && !deviceInfo.isTV;
  const top = insets.top + EDGE;
  // An inset of 34 is used as it is, one of 0 becomes 12.
  const bottom = Math.max(insets.bottom, EDGE);
  // Who reads large text needs the notice more than the picture.
  const picture = Math.min(312, 0.41 * height) / Math.max(1, fontScale) ** 2;
  // The height kept free above the panel. In a portrait window 800 high with a top inset of 24 and
  // none below, the picture gets 312 at normal text size, which leaves the panel 800 - 312 - 12 =
  // 476. At a font scale of 2 the picture's share falls to 312 / 4 = 78, and the panel may grow to
  // 710.
  const reserve = isLandscape || deviceInfo.isTV ? top : Math.max(top, picture);
  // In landscape the panel takes at most 54% of the width: 432 of 800, and no more than 540 from a
  // width of 1000 on.
  return {
    /** The text needs what the buttons can spare. */
    isLow: height < 700,
    area: {
      paddingTop: top,
      paddingBottom: bottom,
      paddingLeft: Math.max(insets.left, EDGE),
      paddingRight: Math.max(insets.right, EDGE),
      alignItems: isLandscape ? 'flex-end' : 'center',
      justifyContent: isLandscape || deviceInfo.isTV ? 'center' : 'flex-end',
    },
    panel: {
      maxWidth: deviceInfo.isTV ? 720 : isLandscape ? Math.min(540, 0.54 * width) : 540,
      maxHeight: height - reserve - bottom,
    },
  } as const;
}

/**
 * The scrolling part may shrink but not grow: short text leaves the panel small, while long text
 * scrolls once the panel has reached its greatest height. The link is 44 high for the finger, and
 * its negative margins take 8 of the 12 points of gap on each side, so that it doesn't look set
 * apart.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  panel: {
    width: '100%',
    overflow: 'hidden',
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: radius.xl,
  },
  scroll: { flexGrow: 0, flexShrink: 1 },
  text: { padding: MARGIN, gap: 12 },
  title: { fontSize: 25, lineHeight: 31, fontWeight: '700', fontFamily: Fonts.displayBold },
  link: { alignSelf: 'flex-start', minHeight: 44, justifyContent: 'center', marginVertical: -8 },
  buttons: {
    paddingVertical: 16,
    paddingHorizontal: MARGIN,
    gap: 10,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  lowButtons: { paddingVertical: 12, gap: 8 },
  /** Room for the frame around the button that the remote control is on. */
  tvButtons: { gap: 14 },
});
